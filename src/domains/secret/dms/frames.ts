/*
 * Routes server frames to the parts of the secret-message core that act on them. An auth-ok first
 * installs a new generation; while there is none, frames are dropped. A frame is then offered to
 * the waiting replies and goes on to one of two switches, secret or shared, where a type that is
 * not named has no effect. A new or edited row is stored first and opened afterwards, so a new
 * message is announced only once its opening has ended.
 */
import type { ChatMessage, ServerFrame, ServerFrameOf } from '../../../../shared/frames/index.ts'
import { readEnvelope } from '../../../../shared/frames/secret.ts'
import { applyReaction } from '../../../ground/chat/message-changes.ts'
import { isSecretDmFrame } from '../../../ground/chat/secret-frames.ts'
import type { DmCore, Generation } from './core.ts'
import { headerOf, otherParty, upsertRows } from './rows.ts'

export function handleFrame(dms: DmCore, frame: ServerFrame): void {
  if (frame.type === 'auth-ok') onAuthOk(dms, frame)
  const { gen } = dms
  if (!gen) return
  dms.replies.offer(frame)
  if (isSecretDmFrame(frame)) onSecretFrame(dms, gen, frame)
  else onSharedFrame(dms, frame)
}

/**
 * Both switches must be exactly true; a server that sends no features counts as switched off.
 */
const isSwitchedOn = ({ features }: ServerFrameOf<'auth-ok' | 'features-update'>) =>
  features?.secretText === true && features.secretChats === true

function onAuthOk(dms: DmCore, frame: ServerFrameOf<'auth-ok'>) {
  // A new object even when the same person signs in again: `live` compares by identity, so steps
  // begun on the earlier connection find that theirs has ended.
  const gen = { userId: frame.self.id }
  // Comes before the steps below because `dms.set` ignores changes while there is no generation.
  dms.gen = gen
  dms.replies.giveUpAll()
  dms.chains.dropFetches()
  dms.threads.noteOutage()
  dms.pages.noteOutage()
  dms.setEnabled(isSwitchedOn(frame))
  dms.queue.requeue()
  void dms.outbox.restore(gen)
}

/** Plain direct messages get these as well; each side acts only on what it holds. */
function onSharedFrame(dms: DmCore, frame: ServerFrame) {
  const { threads } = dms
  switch (frame.type) {
    case 'features-update':
      return onFeatures(dms, frame)
    case 'conversation-list':
      return threads.replaceList(frame.secretThreads)
    case 'secret-roster-changed':
      return dms.chains.noteChanged(frame.userId)
    case 'dm-rejected':
      return dms.queue.onRejected(frame)
    case 'message-edit-rejected':
      return dms.edits.onRejected(frame)
    case 'dm-edited':
      return dms.edits.forget(frame.messageId)
    case 'dm-deleted':
      dms.edits.forget(frame.messageId)
      return threads.removeRow(frame.messageId)
    case 'dm-reaction':
      // `applyReaction` works on a message with a body, so an empty one is lent to it and only the
      // resulting reactions are kept.
      return threads.patchRow(frame.messageId, ({ id, fromUserId, ts, reactions }) => ({
        reactions: applyReaction({ id, fromUserId, ts, reactions, body: '' }, frame).reactions,
      }))
    case 'dm-pinned':
      return threads.patchRow(frame.messageId, () => ({
        pinnedAt: frame.pinned ? frame.pinnedAt : undefined,
        pinnedBy: frame.pinned ? frame.userId : undefined,
      }))
  }
}

function onFeatures(dms: DmCore, frame: ServerFrameOf<'features-update'>) {
  dms.threads.replaceList(frame.secretThreads)
  // The thread list is replaced either way, but pages are reloaded and waiting frames resumed only
  // when the switch has really changed.
  if (isSwitchedOn(frame) === dms.enabled) return
  dms.setEnabled(isSwitchedOn(frame))
  // Being switched on is not enough: the identity must be claimed too.
  if (!dms.isReady) return
  dms.pages.reloadOpen()
  dms.resume()
}

function onSecretFrame(dms: DmCore, gen: Generation, frame: ServerFrame) {
  switch (frame.type) {
    case 'dm':
      return onMessage(dms, gen, frame.message)
    case 'dm-history':
      return dms.pages.onPage(frame)
    case 'dm-edited':
      return onEdited(dms, frame)
    case 'dm-typing':
      return dms.threads.setTyping(frame.fromUserId, frame.isTyping)
    case 'dm-receipt':
      return onReceipt(dms, gen, frame)
    case 'read-elsewhere':
      dms.deps.onReadElsewhere?.(frame.id, frame.upToTs)
      return dms.threads.setUnread(frame.id, frame.unread ?? 0)
  }
}

function onMessage(dms: DmCore, gen: Generation, record: ChatMessage) {
  const { threads, opening } = dms
  const peerId = otherParty(record, gen.userId)
  if (!peerId) return
  // Must be asked before the row is stored below; afterwards every message would look known, and
  // none would be announced.
  const isNew = !threads.row(peerId, record.id)
  const isNews = isNew && record.fromUserId === peerId
  // The server's copy carries the nonce of the send, so the queued entry makes way for the real
  // row.
  if (record.clientNonce) dms.queue.discard(record.clientNonce)
  if (isNew) opening.liveRows.add(record.id)
  threads.set(peerId, { messages: upsertRows(threads.of(peerId).messages, [record]) })
  // The header can be read before the row is opened, which keeps control messages from counting as
  // news.
  threads.bump(peerId, record, isNews && headerOf(readEnvelope(record.envelope))?.kind !== 'control')
  // Opening takes time, and the sign-in or connection may have ended meanwhile; the row is then
  // not announced.
  void opening.openRows(peerId, [record.id]).then(() => isNews && dms.live(gen) && announce(dms, peerId, record.id))
}

function announce(dms: DmCore, peerId: string, id: string) {
  const row = dms.threads.row(peerId, id)
  if (!row) return
  const { state, kind, fromUserId, warnings } = row.secretRow
  if (state !== 'ok' || kind === 'control' || fromUserId !== peerId) return
  // Only a plain send without warnings passes on its text; for other rows the listener gets a copy
  // with an empty body.
  dms.deps.onIncoming?.(peerId, kind === 'send' && warnings.length === 0 ? row : { ...row, body: '' })
}

/** The row shows its last text until the new envelope is judged. */
function onEdited(dms: DmCore, { messageId, editedAt, ...frame }: ServerFrameOf<'dm-edited'>) {
  const envelope = readEnvelope(frame.envelope)
  // Comes before the search for the thread, so the edit is noted as landed even if its row is not
  // held here. An unreadable header counts as edit 0.
  dms.edits.landed(messageId, headerOf(envelope)?.editSeq ?? 0)
  const peerId = dms.threads.peerOf(messageId)
  if (!peerId) return
  dms.threads.patchRow(messageId, () => ({ envelope, editedAt }))
  void dms.opening.openRows(peerId, [messageId])
}

function onReceipt({ threads }: DmCore, { userId }: Generation, receipt: ServerFrameOf<'dm-receipt'>) {
  const { byUserId, upToTs } = receipt
  if (receipt.state !== 'read') {
    // Marks the own rows up to the receipt's time and keeps an earlier mark: with `upToTs` 150, a
    // row from 100 gets 150, one from 160 stays unmarked, and a later receipt for 200 changes only
    // the second.
    threads.changeRows(byUserId, (row) =>
      row.fromUserId === userId && !row.deliveredAt && row.ts <= upToTs ? { ...row, deliveredAt: upToTs } : row,
    )
  } else if (upToTs > (threads.of(byUserId).readUpTo ?? 0)) {
    // The read mark only moves forward: after 150, a receipt for 120 is ignored.
    threads.set(byUserId, { readUpTo: upToTs, readAt: receipt.readAt ?? null })
  }
}
