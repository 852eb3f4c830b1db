// A computer with the program on it, and the notes that the oracle needs of what happened there.
import type { MemoryService, TestAccount } from '../../service/index.ts'
import type { Clock } from '../../shared/clock.ts'
import type { ClientFrame, ServerFrame } from '../../shared/frames/index.ts'
import { isNewestPage } from '../../src/ground/chat/history.ts'
import { type Client, type EditRefusal, startClient } from './client.ts'
import { actionsIn, heldBy, storedThread } from './conversations.ts'
import type { Dice } from './dice.ts'
import { createNetwork } from './network.ts'

export interface Surroundings {
  service: MemoryService
  clock: Clock
  dice: Dice
  /** By message id, every edit, deletion and reaction that the service has announced, with its time. */
  changes: Map<string, Set<string>>
  /** By message id, the first words of every message that it has stored, in that order. */
  stored: Map<string, string>
}

const isChange = (frame: ServerFrame): frame is ServerFrame & { messageId: string } =>
  /^(dm|group)-(edited|deleted|reaction)$/.test(frame.type)

export class Device {
  readonly name: string
  readonly account: TestAccount
  readonly network: ReturnType<typeof createNetwork>
  client: Client

  /** The words of the messages written here, in their order. No two are the same. */
  readonly written: string[] = []
  /** The words of those that the person was told are given up. */
  readonly givenUp = new Set<string>()
  /** The words of those that were sent again by hand, which puts them after later ones. */
  readonly retried = new Set<string>()
  /** By message id, the words of the newest edit that wasn't given up. Null: the person was told that it was refused. */
  readonly lastEdits = new Map<string, string | null>()
  /** The same, until they reach the service or are given up. */
  readonly unsettledEdits = new Map<string, string>()
  /** The ids of deleted messages, likewise. */
  readonly unsettledDeletions = new Set<string>()
  /** The message ids of reactions that have neither reached the service nor been given up. */
  readonly unsent: string[] = []
  /** Conversations whose count was cleared here while their newest messages weren't there to be read. */
  readonly dismissed = new Set<string>()

  readonly #around: Surroundings
  readonly #disk: { token: string; outbox: string }
  readonly #heardChanges = new Set<string>()
  readonly #heldOverOutage = new Set<string>()
  /** By conversation id, where the last newest page of its history began. */
  readonly #newestPages = new Map<string, number>()

  constructor(name: string, account: TestAccount, around: Surroundings) {
    this.name = name
    this.account = account
    this.#around = around
    this.#disk = { token: around.service.signIn(account.id).token, outbox: '[]' }
    const onArrived = (text: string) => this.#settled(JSON.parse(text))
    this.network = createNetwork({ ...around, tap: { onArrived, onSent: (text) => this.#onItsWay(text) } })
    this.client = this.#start()
  }

  get state() {
    return heldBy(this.client)
  }

  in(convoId: string) {
    return actionsIn(this.client, convoId)
  }

  restart(): void {
    this.client.stop()
    this.dismissed.clear()
    this.#heldOverOutage.clear()
    this.client = this.#start()
  }

  open(convoId: string | null): void {
    this.client.open(convoId)
    this.#noteDismissal()
  }

  setFocus(focused: boolean): void {
    this.client.view.focused = focused
    this.client.draw()
    this.#noteDismissal()
  }

  write(convoId: string, replyToId?: string): void {
    const body = `${this.name} says ${this.written.length + 1}`
    this.written.push(body)
    this.in(convoId).send(body, replyToId)
  }

  retryFailed(): void {
    for (const { toUserId, nonce, body, failed } of Object.values(this.state.pending).flat()) {
      if (!failed) continue
      this.givenUp.delete(body)
      this.retried.add(body)
      this.in(toUserId).retry(nonce)
    }
  }

  /** The message was held here when a connection came back, and a change of it was never heard. */
  missedChangeOf(messageId: string): boolean {
    const changes = [...(this.#around.changes.get(messageId) ?? [])]
    return this.#heldOverOutage.has(messageId) && changes.some((change) => !this.#heardChanges.has(change))
  }

  newestPageFrom(convoId: string): number {
    return this.#newestPages.get(convoId) ?? -Infinity
  }

  #start(): Client {
    return startClient({
      clock: this.#around.clock,
      random: this.#around.dice.random,
      openSocket: this.network.openSocket,
      disk: this.#disk,
      notices: {
        onOutboxDrop: (entries) => {
          for (const { msg } of entries) {
            if (msg.type === 'dm-send' || msg.type === 'group-send') this.givenUp.add(msg.body)
            if (msg.type === 'dm-edit' || msg.type === 'group-edit') this.lastEdits.delete(msg.messageId)
            this.#settled(msg)
          }
        },
        onEditRefused: (refusal) => this.#editRefused(refusal),
      },
    })
  }

  /** Over own words the edit goes once more, unless the message isn't held as the service has it. */
  #editRefused({ ref, messageId }: EditRefusal): void {
    const [, convoId = ''] = ref.split(':')
    const stored = storedThread(this.#around.service, this.account.id, convoId)
    const [held, current] = [this.state.messages[convoId], stored].map((all) => all?.find(({ id }) => id === messageId))
    if (held?.editedAt !== current?.editedAt) this.lastEdits.set(messageId, null)
  }

  #settled(frame: ClientFrame): void {
    if (frame.type === 'dm-edit' || frame.type === 'group-edit') {
      if (this.unsettledEdits.get(frame.messageId) === frame.newBody) this.unsettledEdits.delete(frame.messageId)
    }
    if (frame.type === 'dm-delete' || frame.type === 'group-delete') this.unsettledDeletions.delete(frame.messageId)
    const index = frame.type === 'dm-react' || frame.type === 'group-react' ? this.unsent.indexOf(frame.messageId) : -1
    if (index >= 0) this.unsent.splice(index, 1)
  }

  #onItsWay(text: string): () => void {
    const { changes, stored, clock } = this.#around
    const frame: ServerFrame = JSON.parse(text)
    const message = 'message' in frame ? frame.message : undefined
    if (typeof message === 'object' && !stored.has(message.id)) stored.set(message.id, message.body)
    if (!isChange(frame)) return () => this.#handled(frame)
    const editedAt = 'editedAt' in frame && frame.editedAt
    const change = editedAt ? `${frame.messageId} ${editedAt}` : `${text} ${clock.now()}`
    changes.set(frame.messageId, (changes.get(frame.messageId) ?? new Set<string>()).add(change))
    return () => {
      this.#heardChanges.add(change)
      this.#handled(frame)
    }
  }

  #handled(frame: ServerFrame): void {
    this.client.draw()
    if ((frame.type === 'dm-history' || frame.type === 'group-history') && isNewestPage(frame)) {
      const convoId = frame.type === 'dm-history' ? frame.withUserId : frame.groupId
      this.#newestPages.set(convoId, (frame.hasMore && frame.messages[0]?.ts) || -Infinity)
    }
    if (frame.type === 'auth-ok') {
      for (const { id } of Object.values(this.state.messages).flat()) this.#heldOverOutage.add(id)
    }
    if (frame.type === 'conversation-list') {
      this.dismissed.clear()
      this.#noteDismissal()
    }
  }

  #noteDismissal(): void {
    const { openId, focused } = this.client.view
    if (!openId || !focused) return
    const all = storedThread(this.#around.service, this.account.id, openId)
    const theirNewest = all.findLast((m) => m.fromUserId !== this.account.id)
    if ((theirNewest?.ts ?? 0) > (this.state.messages[openId]?.at(-1)?.ts ?? 0)) this.dismissed.add(openId)
  }
}
