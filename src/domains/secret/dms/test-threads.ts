// For tests: the real controller and the real cryptography. Vault, identity controller and server are played.
import type { SeedContext, SeedRow, VaultAlert } from '../../../../bridge/secret-records.ts'
import type { ChatMessage, ClientFrame, ServerFrame } from '../../../../shared/frames/index.ts'
import type { SealedFields } from '../../../../shared/frames/secret.ts'
import { manualClock } from '../../../../shared/manual-clock.ts'
import { b64u, fromB64 } from '../../../../shared/secret/bytes.ts'
import { newMessageUuid } from '../../../../shared/secret/ids.ts'
import { HASH_BYTES } from '../../../../shared/secret/limits.ts'
import { openHkWrap, openMessageKey } from '../../../../shared/secret/message/content-key.ts'
import { decodeHeaderB64 } from '../../../../shared/secret/message/header.ts'
import { type MessageToSeal, sealMessage } from '../../../../shared/secret/message/seal-message.ts'
import { signMessage } from '../../../../shared/secret/message/signature.ts'
import type { MessagePayload } from '../../../../shared/secret/message/types.ts'
import { pinnedAt } from '../../../../shared/secret/pins/test-pages.ts'
import type { RosterPin } from '../../../../shared/secret/pins/types.ts'
import { makeDevice, startChain, type TestChain } from '../../../../shared/secret/testing.ts'
import { createStore } from '../../../ground/state/store.ts'
import { contactState, EMPTY_STATE, type SecretSyncState } from '../identity/state.ts'
import { SecretDmController } from './controller.ts'
import type { DmHost, DmIdentity } from './core.ts'
import { EMPTY_THREAD, type SendFrame } from './state.ts'
import { loadCryptography } from './vault.ts'

/**
 * The played vault signs and unwraps with this device's keys, and `envelopeOf` picks the wrap made
 * for it, so all of them must use this one device. It and the chains are made once per module
 * load; only what `playThreads` builds is fresh for each call.
 */
const DESK = makeDevice('Desk')
export const ME = startChain('me', { version: 2, device: DESK })
export const KIT = startChain('kit', { version: 2 })
const OWN_PIN = pinnedAt(ME)
export const KIT_PIN = pinnedAt(KIT)
export const HK_ID = ME.hks[0]?.hkId ?? ''
/**
 * Date.UTC counts months from 0. The manual clock starts here, and rows without a time of their
 * own carry it too.
 */
const NOW = Date.UTC(2026, 0, 5, 9)

/** Lets every promise that can settle do so. */
export async function settle(): Promise<void> {
  // The module behind the dynamic import may need longer than one timer turn, so it is awaited
  // first.
  await loadCryptography()
  // A timer fires only after the microtask queue has drained, so chains of settled promises finish
  // before it. What waits for the manual clock, `vault.holds` or a held fetch stays pending.
  await new Promise((resolve) => setTimeout(resolve))
}

/** What the server gives this device of a sealed frame. */
export const envelopeOf = ({ header, ct, sig, wraps, hkWraps }: SealedFields) => ({
  ...{ header, ct, sig },
  wrap: wraps.find(({ sdId }) => sdId === DESK.sdId)?.wrap,
  hkWraps: hkWraps?.filter(({ userId }) => userId === 'me'),
})

/**
 * Turns a frame that the controller sent back into a row from the server. The body is empty
 * because the words are only in the ciphertext.
 */
export const storedRow = (id: string, frame: SendFrame, ts = NOW) => ({
  ...{ id, ts, fromUserId: 'me', toUserId: 'kit', body: '' },
  envelope: envelopeOf(frame),
})

type Said = Partial<Pick<MessageToSeal, 'kind' | 'uuid' | 'editSeq' | 'sentAt'> & MessagePayload> & { by?: TestChain }

/** A row that the newest device of `by` signed. */
export function said(id: string, text: string, { by = KIT, kind = 'send', uuid, editSeq = 0, ...rest }: Said = {}) {
  // These five go beside the payload. What is left overrides the payload's defaults, so `{
  // allowForwardOut: true }` ends up sealed, while `sentAt` also becomes the row's `ts`.
  const { sentAt = NOW, ...payload } = rest
  const to = by.userId === 'me' ? KIT : ME
  // The header names this device and the signature below uses its key, so both must come from the
  // same one.
  const device = by.devices.at(-1) ?? DESK
  const party = ({ userId, current: { aikPub, epoch } }: TestChain) => ({ userId, aikPub, epoch })
  const {
    headerB64: header,
    ctHash,
    ...sealed
  } = sealMessage({
    ...{ kind, editSeq, sentAt, uuid: uuid ?? newMessageUuid() },
    from: { ...party(by), sdId: device.sdId },
    to: party(to),
    heads: { from: by.current.hash, to: to.current.hash },
    audience: [...by.head.roster.devices, ...to.head.roster.devices],
    payload: { text, allowForwardOut: false, ...payload },
    hkWrapsTo: [{ userId: 'me', hkPub: ME.hks[0]?.hkPub ?? '' }],
  })
  // The signature covers the header bytes and the hash of the ciphertext, so it can be made only
  // after sealing.
  const sig = signMessage(device.edSk, decodeHeaderB64(header).bytes, ctHash)
  const envelope = envelopeOf({ ...sealed, header, sig })
  return { id, fromUserId: by.userId, toUserId: to.userId, ts: sentAt, body: '', envelope }
}

/**
 * The host's verbs read this mutable `vault` at each call, so a test can change the peer, the seed
 * or the alerts between two steps and the next call sees it.
 */
function playVault() {
  const vault = {
    peer: KIT_PIN as RosterPin | null,
    alerts: [] as VaultAlert[],
    seed: null as SeedContext | null,
    seeded: [] as SeedRow[],
    unwraps: 0,
    /** What the next answers wait for. */
    holds: [] as Promise<unknown>[],
  }
  const host: DmHost = {
    messageContext: async () => ({ sdId: DESK.sdId, own: OWN_PIN, peer: vault.peer }),
    hkContext: async () => ({ held: [HK_ID], listed: [HK_ID] }),
    signMessage: async (_, header, ctHash) =>
      signMessage(DESK.edSk, decodeHeaderB64(header).bytes, fromB64(ctHash, HASH_BYTES, 'hash')),
    async openMessageKey(_, { wrap, fromUserId, uuid, editSeq }) {
      // Counted before the wait, so a test can see that an unwrap has begun while it is still
      // held.
      vault.unwraps++
      // Each call takes one hold from the front. With none left it awaits undefined and goes on.
      await vault.holds.shift()
      // The bare name is the imported function, since a method's shorthand name isn't in scope
      // inside it. This is no recursion.
      const key = openMessageKey(wrap, fromUserId, uuid, editSeq, DESK.sdId, DESK.xSk)
      return key && b64u(key)
    },
    async openMessageHkKey(_, { wrap, fromUserId, uuid, editSeq }) {
      const key = openHkWrap(wrap, fromUserId, uuid, editSeq, 'me', ME.hks[0]?.sk ?? new Uint8Array())
      return key && b64u(key)
    },
    noteSplitView: async () => null,
    restoreSeedContext: async () => vault.seed,
    // `push` returns the new length, so this records the row and answers true.
    seedContact: async (_user, _contact, row) => vault.seeded.push(row) > 0,
    seedEnd: async () => void Object.assign(vault, { seed: null }),
    b2Alerts: async () => vault.alerts,
  }
  return { vault, host }
}

/** `disk` outlives a restart. Chain fetches wait for `answerFetches` while `link.holdsFetches`. */
export function playThreads(disk = { json: 'null' }) {
  const clock = manualClock(NOW)
  const { vault, host } = playVault()
  const link = { isUp: true, holdsFetches: false, fetches: 0 }
  const sent: ClientFrame[] = []
  const incoming: string[] = []
  // The resolvers of contact fetches that nobody has answered yet.
  const fetching: ((applied: boolean) => void)[] = []
  const own = { sdId: DESK.sdId, aikPub: ME.aikPub, epoch: 1, headHkId: HK_ID, fingerprint: [], devices: [] }
  const sync = createStore<SecretSyncState>({ ...EMPTY_STATE, enabled: true, vault: { kind: 'certified', ...own } })
  const setIdentity = (patch: Partial<SecretSyncState>) => sync.set({ ...sync.get(), ...patch })

  // The vault's pin and the contact's standing change together. If only one moved, the controller
  // would seal for one roster and judge the send by another.
  function pin(peer: RosterPin | null) {
    vault.peer = peer
    setIdentity({ contacts: { kit: { pin: peer, state: contactState(peer) } } })
  }
  async function answerFetches(peer: RosterPin | null | 'lost' = vault.peer) {
    // The pin comes before the resolving, so whoever awaited the fetch finds the new one. "lost"
    // leaves the pin alone and answers false, while null is a real answer: no pin, and true.
    if (peer !== 'lost') pin(peer)
    // `splice(0)` empties the list as it hands it over, so no fetch is resolved twice.
    for (const resolve of fetching.splice(0)) resolve(peer !== 'lost')
    await settle()
  }
  const identity: DmIdentity = {
    // A getter, because each change puts a new object into the store and a plain property would
    // keep the first one.
    get state() {
      return sync.get()
    },
    subscribe: sync.subscribe,
    subscribeHks: () => () => {},
    syncOwn: async () => true,
    noteHeadAlert: async () => {},
    fetchContact() {
      link.fetches++
      // The microtask runs after the promise below has stored its resolver, so this fetch is among
      // those answered. While the link is down, it waits for a call of `answerFetches`.
      if (link.isUp && !link.holdsFetches) queueMicrotask(() => void answerFetches())
      return new Promise((resolve) => fetching.push(resolve))
    },
  }
  const controller = new SecretDmController({
    ...{ host, identity, clock },
    // A frame sent while the link is down is dropped and answers false.
    send: (frame) => link.isUp && sent.push(frame) > 0,
    isLive: () => link.isUp,
    outbox: {
      load: async () => JSON.parse(disk.json),
      // Saved as text into the caller's own object, so a second controller given the same `disk`
      // loads copies and shares no objects with the first.
      save: (queue) => Object.assign(disk, { json: JSON.stringify(queue) }),
    },
    onIncoming: (_, { body }) => incoming.push(body),
  })
  controller.attach()

  async function hear(...frames: ServerFrame[]) {
    // All frames are handled in one go, with no settling between them. A test that needs a pause
    // there calls `hear` twice.
    for (const frame of frames) controller.handle(frame)
    await settle()
  }
  async function connect(id = 'me') {
    // The link must be up before auth-ok is handled, or frames sent in answer to it would be
    // dropped.
    link.isUp = true
    // The claim is missing until auth-ok has settled, so each connection passes through the
    // "not-claimed" stretch in which sends wait.
    setIdentity({ claimed: false })
    const self = { id, username: 'Me#0001', displayName: 'Me' }
    await hear({ type: 'auth-ok', self, features: { secretChats: true, secretText: true } })
    setIdentity({ claimed: true })
    await settle()
  }
  const thread = () => controller.state.byPeer.kit ?? EMPTY_THREAD

  return {
    ...{ controller, clock, vault, link, disk, sync, incoming, thread, hear, connect, pin, setIdentity, answerFetches },
    page: (messages: ChatMessage[], fields: { before?: number; hasMore?: boolean; readUpTo?: number } = {}) =>
      hear({ type: 'dm-history', secret: true, withUserId: 'kit', messages, ...fields }),
    /** Each row's text, or its state if it didn't open. */
    shown: () =>
      thread().messages.map(({ body, secretRow: { state } }) => (state === 'ok' ? body : `${body}(${state})`)),
    // Covers the controller's whole life, reconnects included, as `sent` is never emptied.
    sentOf: <Type extends ClientFrame['type']>(type: Type) =>
      sent.filter((frame): frame is Extract<ClientFrame, { type: Type }> => frame.type === type),
    async pass(ms: number) {
      clock.advance(ms)
      await settle()
    },
  }
}

export type PlayedThreads = ReturnType<typeof playThreads>

/** Connected and claimed, with Kit's thread open on these rows. */
export async function openThread(messages: ChatMessage[] = [], disk?: { json: string }) {
  // Given the `disk` of an earlier controller, this plays a restart with its saved queue.
  const played = playThreads(disk)
  await played.connect()
  played.controller.open('kit')
  await played.page(messages)
  return played
}
