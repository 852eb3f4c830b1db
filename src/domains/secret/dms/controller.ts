import type { ServerFrame } from '../../../../shared/frames/index.ts'
import { createStore } from '../../../ground/state/store.ts'
import { DmCore, type SecretDmDeps } from './core.ts'
import { handleFrame } from './frames.ts'
import { textCap } from './sending/seal.ts'
import { EMPTY_DMS, type SealRefusal, type SecretDmState, type SecretExtra } from './state.ts'

/**
 * The secret threads: their rows with what this device concluded from them, and what it has not sent yet.
 * It holds no device, identity or history key; the vault signs and unwraps.
 */
export class SecretDmController {
  readonly #store = createStore(EMPTY_DMS)
  #dms: DmCore

  constructor(deps: SecretDmDeps) {
    this.#dms = new DmCore(deps, this.#store)
  }

  get state(): SecretDmState {
    return this.#store.get()
  }

  subscribe = (listener: () => void) => this.#store.subscribe(listener)

  /** Follows the identity controller until the returned function is called. */
  attach = (): (() => void) => {
    const { identity } = this.#dms
    const stopState = identity.subscribe(() => this.#dms.identityStep.run())
    const stopKeys = identity.subscribeHks(() => this.#dms.identityStep.keysGrew())
    return () => {
      stopState()
      stopKeys()
    }
  }

  handle = (frame: ServerFrame): void => {
    const { gen } = this.#dms
    if (frame.type === 'auth-ok' && gen && gen.userId !== frame.self.id) this.reset()
    handleFrame(this.#dms, frame)
  }

  /** The stored queue is left as it is. */
  reset = (): void => {
    this.#dms.end()
    this.#dms = new DmCore(this.#dms.deps, this.#store)
    this.#store.set(EMPTY_DMS)
  }

  open = (peerId: string) => this.#dms.pages.open(peerId)
  requestNewest = (peerId: string) => this.#dms.pages.requestNewest(peerId)
  loadOlder = (peerId: string) => this.#dms.pages.loadOlder(peerId)

  markRead = (peerId: string, upToTs: number): void => {
    this.#dms.threads.setUnread(peerId, 0)
    this.#dms.send({ type: 'dm-read', secret: true, withUserId: peerId, upToTs })
  }

  typing = (toUserId: string, isTyping: boolean) =>
    void this.#dms.send({ type: 'dm-typing', secret: true, toUserId, isTyping })
  remove = (messageId: string) => void this.#dms.send({ type: 'dm-delete', messageId })
  react = (messageId: string, emoji: string, add: boolean) =>
    void this.#dms.send({ type: 'dm-react', messageId, emoji, add })
  pin = (messageId: string, pinned: boolean) => void this.#dms.send({ type: 'dm-pin', messageId, pinned })

  /** Null when this device can send in that thread now. */
  sendBlock = (peerId: string) => this.#dms.sendBlock(peerId)
  textCap = (peerId: string) => textCap(this.#dms, peerId)

  /** Resolves with null once the message is queued. After a refusal the words are the caller's to keep. */
  send = (peerId: string, text: string, extra?: SecretExtra) =>
    this.#ofThisSignIn(this.#dms.sends.send(peerId, text, extra))
  retry = (clientNonce: string) => this.#dms.sends.retry(clientNonce)
  discard = (clientNonce: string) => this.#dms.queue.discard(clientNonce)
  edit = (peerId: string, messageId: string, text: string) =>
    this.#ofThisSignIn(this.#dms.edits.edit(peerId, messageId, text))
  /** A sign-out deletes it, whatever becomes of the keys. */
  holdsUnsent = (): boolean => this.state.pending.length + this.#dms.edits.held.length > 0
  takeRefusedEdits = (peerId: string) => this.#dms.edits.takeRefused(peerId)

  setAllowForwardOut = (peerId: string, allow: boolean) => this.#ofThisSignIn(this.#dms.sends.sendChoice(peerId, allow))

  forwardOutAllowed = (peerId: string): boolean => {
    const { myAllowsOut, peerAllowsOut } = this.#dms.threads.of(peerId)
    return myAllowsOut && peerAllowsOut === true
  }

  /** A sign-out refuses nothing: the words end with it, and must not come back into a draft. */
  async #ofThisSignIn(sealing: Promise<SealRefusal | null>): Promise<SealRefusal | null> {
    const dms = this.#dms
    const refusal = await sealing
    return dms === this.#dms ? refusal : null
  }
}
