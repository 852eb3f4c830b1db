// What a person does stands in one stored list, in its order, until the server is known to have read it.
// An entry waits there while no connection can carry it, and again when its socket dies; `frame-fates.ts` says what is
// never written twice. A setting waits as what the person changed of it, and goes only if the server still holds what this
// device last heard, or has written itself: see `revision.ts`. Until it can go, what was done later in its community waits
// behind it, and words wait until a change of who may read them has arrived. Whatever is given up is told.
import type { ChatMessage, ClientFrame, ClientFrameOf, ServerFrame } from '../../../shared/frames/index.ts'
import type { OutboxEntry, SettingValues } from '../../../shared/outbox.ts'
import { EPHEMERAL_TYPES, fateOf } from './frame-fates.ts'
import { guarded } from './guarded.ts'
import {
  dedupeOutbox,
  expiredHeld,
  isMeantFor,
  isQueuedOnce,
  isSupersededTeardown,
  nextStamp,
  replaces,
  splitExpiredOutbox,
  splitOverflow,
} from './outbox-policy.ts'
import { type Change, changeIn, revised, type SettingOf, stepsOf, withBase } from './revision.ts'
import type { Send } from './slice.ts'

export interface OutboxStore {
  /** Given the whole list after every change; never waited for. */
  save(entries: readonly OutboxEntry[]): void
}

export type OnOutboxDrop = (entries: readonly OutboxEntry[]) => void

interface Item {
  entry: OutboxEntry
  /** Set while it is on the wire of the current socket: whether the server is known to have read it. */
  isRead?(): boolean
  /** It went to more than one socket, so the server may have done it before it refuses it. */
  isRepeat?: boolean
}

/** What the outbox needs of the page. */
export interface OutboxHost {
  save?: OutboxStore['save']
  onDrop?: OnOutboxDrop
  /** This was written to a socket which then died, and must not be written again. It may have arrived. */
  onUnconfirmed?(what: string): void
  settingOf?: SettingOf
}

interface PlainOutboxOptions extends OutboxHost {
  now?(): number
  /** See `steadyTime`. */
  steadyNow?(): number
  /** Returns a test of whether the server has read everything that was written up to this call. */
  watchDelivery?(): () => boolean
  /** Sends a read of what a setting has to be compared with. */
  ask?: Send
}

const isMessage = (frame: ClientFrame): frame is ClientFrameOf<'dm-send' | 'group-send' | 'channel-send'> =>
  frame.type === 'dm-send' || frame.type === 'group-send' || frame.type === 'channel-send'

const isEdit = (frame: ClientFrame): frame is ClientFrameOf<'dm-edit' | 'group-edit' | 'channel-edit'> =>
  frame.type === 'dm-edit' || frame.type === 'group-edit' || frame.type === 'channel-edit'

const plainSendNonce = (frame: ClientFrame): string | null => (isMessage(frame) && frame.clientNonce) || null

/** Kept until the server answers it or is known to have read it. Without a nonce, a message could be shown twice. */
function isTracked(frame: ClientFrame): boolean {
  const { action, once } = fateOf(frame)
  return isMessage(frame) ? plainSendNonce(frame) !== null : (action ?? once) !== undefined
}

function plainSettledNonce(frame: ServerFrame): string | undefined {
  switch (frame.type) {
    case 'dm':
    case 'group-message':
    case 'channel-message':
      return frame.message.clientNonce
    case 'dm-rejected':
    case 'group-rejected':
    case 'channel-rejected':
      return frame.clientNonce
    default:
      return undefined
  }
}

/** The community in which a person does this, if any. */
const actionPlace = (frame: ClientFrame) =>
  fateOf(frame).action !== undefined && 'communityId' in frame ? frame.communityId : undefined

/** Written, and no message: the server has most likely read it. */
const hasProbablyArrived = ({ msg, written = false }: OutboxEntry) => written && !isMessage(msg)

const isWaiting = ({ isRead }: Item) => isRead === undefined

const oldestFirst = (items: readonly Item[]) => items.toSorted((a, b) => a.entry.queuedAt - b.entry.queuedAt)

/** The reads that wait for a connection stand in it too. */
export class PlainOutbox {
  private readonly options: PlainOutboxOptions
  private readonly settingOf: SettingOf
  private items: readonly Item[] = []
  /** A save before the last run's list has been read back would replace it. */
  private persistReady = false
  private dirty = false
  private closed = false
  /** The reads that this socket has carried for the settings that wait. */
  private asked = new Set<string>()
  /** The settings that were written since one last waited. After a restart, only news tells what they have altered. */
  private written: OutboxEntry[] = []
  /** Set while `resend` runs: what each entry changes, worked out once. The next news can alter it. */
  private changes: Map<OutboxEntry, Change | undefined> | null = null

  constructor(options: PlainOutboxOptions = {}) {
    this.options = options
    this.settingOf = options.settingOf ?? (() => undefined)
  }

  /** How many wait to be written. */
  get size(): number {
    return this.items.filter(isWaiting).length
  }

  /** How many messages went to a socket and have no answer. */
  get unackedCount(): number {
    return this.entries.filter(({ msg, written }) => written && isMessage(msg)).length
  }

  /** Whether something that the person did may not have reached the server yet. */
  get holdsActions(): boolean {
    return this.entries.some(({ msg }) => fateOf(msg).action !== undefined)
  }

  has(nonce: string): boolean {
    return this.entries.some(({ msg }) => plainSendNonce(msg) === nonce)
  }

  /** Returns whether the frame was written just now. Otherwise it waits, if it still means something later. */
  send(frame: ClientFrame, write: Send): boolean {
    const entry = this.entryFor(frame)
    const written = !this.isHeldBack(frame, this.items) && write(withBase(entry, this.settingOf))
    if (this.closed || (written && !isTracked(frame))) return written
    if (!written && (EPHEMERAL_TYPES.has(frame.type) || isQueuedOnce(this.waitingEntries(), frame))) return false

    const others = this.items.filter((item) => !replaces(frame, item.entry.msg))
    this.items = oldestFirst([...others, ...(written ? this.onTheWire(entry) : [{ entry }])])
    this.trimToCap()
    this.persist()
    return written
  }

  /** Writes what waits and may go now, in its order. `isLast`: what the server hasn't told by now, it won't tell. */
  resend(write: Send, isLast = false): void {
    if (this.closed || this.size === 0) return
    this.askForSettings()
    const waiting = this.waitingEntries()
    this.giveUp(expiredHeld(waiting, this.options.steadyNow?.() ?? this.now()))
    const { kept, collapsed } = dedupeOutbox(this.waitingEntries())

    let count = 0
    this.changes = new Map()
    for (const item of this.items) {
      if (!isWaiting(item) || !this.items.includes(item)) continue
      const due = kept.includes(item.entry) ? this.dueEntry(item, isLast) : null
      if (due === 'waits') continue
      const written = due !== null && write(withBase(due, this.settingOf))
      this.items = this.items.flatMap((each) => (each !== item ? each : written ? this.onTheWire(due) : []))
      if (written) count += 1
    }
    this.changes = null
    if (count > 0) {
      const duplicates = collapsed > 0 ? ` (${collapsed} duplicate request(s) collapsed)` : ''
      console.info(`[gateway] flushing ${count} queued message(s)${duplicates}`)
    }
    if (this.size < waiting.length) this.persist()
  }

  /** Merges by time, since something may have been done while the store was read. Returns the entries adopted. */
  restore(stored: readonly OutboxEntry[]): OutboxEntry[] {
    const { kept, dropped } = splitExpiredOutbox(stored, this.now())
    this.items = oldestFirst([...this.items, ...stored.map((entry) => ({ entry }))])
    this.written.push(...stored.filter(({ written, before }) => written && before))
    this.giveUp([...dropped, ...kept.filter((entry) => this.isUnreadable(entry))])
    this.dropUnconfirmed()
    this.trimToCap()
    if (stored.length > 0) this.persist()
    const adopted = new Set(this.waitingEntries())
    return kept.filter((entry) => adopted.has(entry))
  }

  /** Returns the frame with the values that the server will hold once everything that was changed here has arrived. */
  expected<Frame extends ClientFrame>(frame: Frame): Frame {
    const values = Object.entries(this.stepsTo(frame)?.at(-1) ?? {})
    return { ...frame, ...Object.fromEntries(values.filter(([name]) => name in frame)) }
  }

  onFrame(frame: ServerFrame): void {
    const nonce = plainSettledNonce(frame)
    if (nonce) this.forget(nonce)
  }

  settleDelivered(): void {
    this.settle(({ isRead }) => isRead?.() === true)
  }

  /**
   * The server refuses what `isMeant`. Returns whether that was written again and `isDone`, so that nobody need hear.
   * Words that were written behind it stay here, unless it is done.
   */
  onRefused(isMeant: (frame: ClientFrame) => boolean, isDone: (frame: ClientFrame) => boolean): boolean {
    const refused = this.items.filter((item) => !isWaiting(item) && isMeant(item.entry.msg))
    const done = refused.filter(({ entry }) => isDone(entry.msg))
    const repeat = done.find(({ isRepeat }) => isRepeat)
    if (repeat) this.settle((item) => item === repeat)
    else if (refused[0] && done.length === 0) this.dropWordsBehind(refused[0].entry)
    return repeat !== undefined
  }

  /** The edit to write again when the server refuses the last one over `held`, which are own words of a lost answer. */
  editOverOwn({ id, body, editedAt = 0 }: ChatMessage): ClientFrame | undefined {
    const edit = this.entries.find(({ msg }) => isEdit(msg) && msg.messageId === id)
    if (!edit || !isEdit(edit.msg) || editedAt <= (edit.msg.baseEditedAt ?? 0)) return undefined
    return edit.before?.some(({ newBody }) => newBody === body) ? { ...edit.msg, baseEditedAt: editedAt } : undefined
  }

  socketLost(): void {
    this.asked.clear()
    this.items = this.items.map(({ entry }) => ({ entry }))
    this.dropUnconfirmed()
  }

  forget(nonce: string): void {
    this.settle(({ entry }) => plainSendNonce(entry.msg) === nonce)
  }

  dropSupersededTeardown(join: ClientFrame): void {
    this.settle((item) => isWaiting(item) && isSupersededTeardown(item.entry.msg, join))
  }

  setPersistReady(): void {
    this.persistReady = true
    if (this.dirty) this.persist()
  }

  /** At a sign-out, so that nothing is replayed as whoever signs in next. */
  clear(): void {
    if (this.closed) return
    const { entries } = this
    this.items = []
    this.writeHost()
    this.report(entries)
  }

  /** The store keeps its copy for the next run. */
  close(): void {
    this.closed = true
    this.items = []
  }

  private now(): number {
    return this.options.now?.() ?? Date.now()
  }

  private get entries(): OutboxEntry[] {
    return this.items.map(({ entry }) => entry)
  }

  private waitingEntries(): OutboxEntry[] {
    return this.items.filter(isWaiting).map(({ entry }) => entry)
  }

  private entryFor(frame: ClientFrame): OutboxEntry {
    const nonce = plainSendNonce(frame)
    const earlier = this.entries.find(({ msg }) => nonce !== null && plainSendNonce(msg) === nonce)
    const queuedAt = earlier?.queuedAt ?? nextStamp(this.entries, this.now())
    if (!this.entries.some((entry) => entry.before)) this.written = []
    const before = this.stepsTo(frame) ?? this.ownWordsUnder(frame)
    return { msg: frame, queuedAt, ...(earlier?.written && { written: true }), ...(before && { before }) }
  }

  /** Of an edit: the words of one's own earlier edits that may have arrived. */
  private ownWordsUnder(frame: ClientFrame): SettingValues[] | undefined {
    const older = this.entries.find(({ msg, written }) => written && isEdit(msg) && replaces(frame, msg))
    return older && isEdit(older.msg) ? [...(older.before ?? []), { newBody: older.msg.newBody }] : undefined
  }

  /** Nothing, when the server has read it already. */
  private onTheWire(entry: OutboxEntry): Item[] {
    if (!isTracked(entry.msg)) return []
    const sent = { ...entry, written: true }
    if (sent.before) this.written.push(sent)
    const isRead = isMessage(entry.msg) ? () => false : (this.options.watchDelivery?.() ?? (() => false))
    return isRead() ? [] : [{ entry: sent, isRead, isRepeat: entry.written }]
  }

  /** It was stored as a setting, and no slice can read it as one. The server would ignore it, or undo newer choices. */
  private isUnreadable({ msg, before }: OutboxEntry): boolean {
    return before !== undefined && !isEdit(msg) && !this.settingOf(msg)
  }

  private changeOf(entry: OutboxEntry): Change | undefined {
    if (this.changes?.has(entry)) return this.changes.get(entry)
    const change = changeIn(entry, this.settingOf)
    this.changes?.set(entry, change)
    return change
  }

  /** All at once, since everything behind them waits too. */
  private askForSettings(): void {
    const settings = this.waitingEntries().map(({ msg, before }) => before && this.settingOf(msg))
    for (const read of settings.flatMap((setting) => (setting?.isFresh === false && setting.reads) || [])) {
      const key = JSON.stringify(read)
      if (!this.asked.has(key)) this.options.ask?.(read)
      this.asked.add(key)
    }
  }

  /**
   * In a community, what was done later waits behind what can't go yet. Words also wait until a change of who may read
   * them has arrived.
   */
  private isHeldBack(frame: ClientFrame, earlier: readonly Item[]): boolean {
    const communityId = actionPlace(frame)
    if (communityId === undefined) return false
    return earlier.some((item) => {
      if (isWaiting(item)) return actionPlace(item.entry.msg) === communityId
      return isMeantFor(item.entry.msg, frame) && this.isForReaders(item.entry)
    })
  }

  /** What can be written of it now, if anything. */
  private dueEntry(item: Item, isLast: boolean): OutboxEntry | null | 'waits' {
    const at = this.items.indexOf(item)
    if (this.isHeldBack(item.entry.msg, this.items.slice(0, at))) return 'waits'
    const change = this.changeOf(item.entry)
    if (!change) return item.entry
    if (!change.setting.isFresh && !isLast) return 'waits'

    const onTheWire = this.items.slice(0, at).filter((earlier) => !isWaiting(earlier))
    const later = this.items.slice(at + 1)
    const words = later.findIndex(({ entry }) => isMeantFor(item.entry.msg, entry.msg))
    const soon = words < 0 ? later : later.slice(0, words)
    const changesOf = (items: readonly Item[]) => this.changesOf(change.setting.key, items)
    const written = this.written.flatMap((entry) => this.changeOf(entry) ?? [])
    const { lost, going } = revised(change, written, changesOf(onTheWire), changesOf(later), changesOf(soon))
    if (lost.length > 0) this.tellLost(change, lost)
    return going ?? null
  }

  private tellLost({ entry, setting }: Change, lost: readonly string[]): void {
    const { held, isFresh, isUntold, labelOf, isForReaders } = setting
    const { once } = fateOf(entry.msg)
    const mayBeSaved = entry.written && (isUntold || !held || !isFresh)
    if (mayBeSaved && once) this.options.onUnconfirmed?.(once)
    else this.report([{ ...entry, lost: lost.map((part) => labelOf?.(part) ?? part) }])
    if (lost.some((part) => isForReaders?.(part))) this.dropWordsBehind(entry)
  }

  private changesOf(key: string, items: readonly Item[]): Change[] {
    const changes = items.flatMap(({ entry }) => this.changeOf(entry) ?? [])
    return changes.filter((change) => change.setting.key === key)
  }

  private stepsTo(frame: ClientFrame): SettingValues[] | undefined {
    const setting = this.settingOf(frame)
    return setting && stepsOf(setting, this.changesOf(setting.key, this.items))
  }

  private isForReaders(entry: OutboxEntry): boolean {
    const { parts = [], setting } = this.changeOf(entry) ?? {}
    return fateOf(entry.msg).isForReaders === true || parts.some((part) => setting?.isForReaders?.(part))
  }

  /** What must not be written again, and leaves no record that would tell whether it arrived. */
  private dropUnconfirmed(): void {
    const unconfirmed = this.waitingEntries().filter(
      ({ msg, written, before }) => written && !before && fateOf(msg).once !== undefined,
    )
    for (const entry of unconfirmed) this.dropWordsBehind(entry)
    this.settle(({ entry }) => unconfirmed.includes(entry))
    for (const what of new Set(unconfirmed.map(({ msg }) => fateOf(msg).once)))
      if (what) this.options.onUnconfirmed?.(what)
  }

  private giveUp(entries: readonly OutboxEntry[]): void {
    if (entries.length === 0) return
    for (const entry of entries) this.dropWordsBehind(entry)
    this.settle(({ entry }) => entries.includes(entry))
    this.report(entries)
  }

  /** They were written for other readers than they would have now. */
  private dropWordsBehind(decision: OutboxEntry): void {
    if (!this.isForReaders(decision)) return
    const behind = this.entries.slice(this.entries.indexOf(decision) + 1)
    this.giveUp(behind.filter(({ msg, written }) => !written && isMeantFor(decision.msg, msg)))
  }

  private settle(isSettled: (item: Item) => boolean): void {
    const left = this.items.filter((item) => !isSettled(item))
    if (this.closed || left.length === this.items.length) return
    this.items = left
    this.persist()
  }

  /** What has probably arrived doesn't count: it gives way in the stored copy only. */
  private trimToCap(): void {
    const counted = this.entries.filter((entry) => !hasProbablyArrived(entry))
    this.giveUp(splitOverflow(counted).dropped)
  }

  private report(entries: readonly OutboxEntry[]): void {
    if (entries.length > 0) guarded('reporting dropped frames', () => this.options.onDrop?.(entries))
  }

  private persist(): void {
    this.dirty = !this.persistReady
    if (this.persistReady && !this.closed) this.writeHost()
  }

  private writeHost(): void {
    guarded('saving the queue', () => this.options.save?.(splitOverflow(this.entries, hasProbablyArrived).kept))
  }
}
