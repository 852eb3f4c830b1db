// What must hold once the network has healed. Each check throws at the first difference.
import { deepStrictEqual, ok } from 'node:assert'
import type { MemoryService } from '../../service/index.ts'
import type { ChatMessage } from '../../shared/frames/index.ts'
import { storedThread } from './conversations.ts'
import type { Device } from './device.ts'

/** Without what nothing keeps current in a held message: the words that it quotes, and its delivery mark. */
const essenceOf = ({ id, ts, fromUserId, body, editedAt, reactions = [], replyTo }: ChatMessage) =>
  JSON.stringify({ id, ts, fromUserId, body, editedAt, reactions, replyToId: replyTo?.id })

function assertSame(held: readonly string[], truth: readonly string[], what: string) {
  const at = [...held, undefined].findIndex((each, index) => each !== truth[index])
  ok(at < 0, `${what}: at ${at} of ${held.length} stands ${held[at]} in place of ${truth[at]}`)
}

/** Only a send that was pushed out of a full queue may need the person's hand. */
export function checkNoneUnanswered({ name, state }: Device): void {
  const rows = Object.values(state.pending).flat()
  const unanswered = rows.filter(({ sentId, failed }) => !sentId && failed !== 'outbox-dropped')
  deepStrictEqual(unanswered, [], `${name} has sends without an answer`)
}

/** `stored`: the first words of every message that the service ever took, in its order, whatever became of them. */
export function checkSends(device: Device, stored: readonly string[]): void {
  const { name, written, givenUp, retried } = device
  const own = stored.filter((body) => body.startsWith(`${name} says `))
  ok(new Set(own).size === own.length, `${name}: a message was stored twice`)
  const lost = written.filter((body) => !own.includes(body) && !givenUp.has(body))
  deepStrictEqual(lost, [], `${name} lost messages without being told`)
  const hasItsPlace = (body: string) => !givenUp.has(body) && !retried.has(body)
  assertSame(own.filter(hasItsPlace), written.filter(hasItsPlace), `the order of ${name}'s messages`)

  // The row of a sent message stays for as long as a jumped window hides the message itself.
  const rows = Object.values(device.state.pending).flat()
  const waiting = rows.filter((row) => !(row.sentId && device.state.hasMoreNewer[row.toUserId]))
  deepStrictEqual(waiting, [], `${name} has waiting rows`)
  deepStrictEqual(device.unsent, [], `${name} lost reactions`)
}

/** An edit or a deletion may be left out only when its message was deleted. */
export function checkChanges(device: Device, service: MemoryService, convoId: string): void {
  const { name, account, unsettledEdits, unsettledDeletions } = device
  const existing = storedThread(service, account.id, convoId).map(({ id }) => id)
  const lost = existing.filter((messageId) => unsettledEdits.has(messageId) || unsettledDeletions.has(messageId))
  deepStrictEqual(lost, [], `${name} lost edits or deletions without being told`)
}

/** Whoever alone has edited a message has the last word on it. */
export function checkLastEdits(devices: readonly Device[], thread: readonly ChatMessage[]): void {
  for (const { id, body } of thread) {
    const [editor, ...others] = devices.filter(({ lastEdits }) => lastEdits.has(id))
    const newest = editor?.lastEdits.get(id)
    if (newest && others.length === 0) deepStrictEqual(body, newest, 'an edit is lost')
  }
}

export function checkLists(
  { name, account, client, state }: Device,
  service: MemoryService,
  friendIds: string[],
): void {
  ok(client.channel.isLive(), `${name} isn't connected`)
  const friends = client.friends.state.get().friends.map(({ userId, status }) => `${userId} ${status}`)
  assertSame(friends.sort(), friendIds.map((id) => `${id} online`).sort(), `${name}'s friends`)
  const held = Object.keys(state.messages)
  const known = new Set([...(client.conversations.state.get().conversationList ?? []).map(({ id }) => id), ...held])
  const lacking = service.conversations(account.id).filter(({ id, lastMessage }) => lastMessage && !known.has(id))
  deepStrictEqual(lacking, [], `${name} lacks conversations`)
}

export function checkGroups({ name, account, client }: Device, service: MemoryService): void {
  const truth = Object.fromEntries(service.groups(account.id).map((group) => [group.id, group]))
  deepStrictEqual(JSON.parse(JSON.stringify(client.groups.state.get().groups)), truth, `${name}'s groups differ`)
}

export function checkCounts(device: Device, service: MemoryService, convoId: string): void {
  const { unread = 0, mentionUnread = 0 } =
    service.conversations(device.account.id).find(({ id }) => id === convoId) ?? {}
  const shown = { unread: device.state.unread[convoId] ?? 0, mentions: device.state.mentionUnread[convoId] ?? 0 }
  const what = `${device.name} counts ${JSON.stringify(shown)}, the service ${unread} and ${mentionUnread}`
  const { openId, focused } = device.client.view
  const isRead = focused && openId === convoId && !device.state.hasMoreNewer[convoId]

  if (isRead) ok(unread === 0 && shown.unread === 0, `${what}, with the thread on screen`)
  else if (device.dismissed.has(convoId)) ok(shown.unread <= unread && shown.mentions <= mentionUnread, what)
  else ok(shown.unread === unread && shown.mentions === mentionUnread, what)
}

/** The held messages are one unbroken run of the service's, which ends where the flags say that it does. */
export function checkThread(device: Device, service: MemoryService, convoId: string): void {
  const { messages, hasMore, hasMoreNewer } = device.state
  const [held = [], all] = [messages[convoId], storedThread(service, device.account.id, convoId)]
  const from = hasMore[convoId] ? (held[0]?.ts ?? -Infinity) : -Infinity
  const to = hasMoreNewer[convoId] ? (held.at(-1)?.ts ?? Infinity) : Infinity

  // After an outage only the newest page is asked for again, so an older message may be as it was before. Who reads old
  // messages after a jump keeps them.
  const newestPageFrom = hasMoreNewer[convoId] ? Infinity : device.newestPageFrom(convoId)
  const isOutdated = ({ id, ts }: ChatMessage) => ts < newestPageFrom && device.missedChangeOf(id)
  const existing = new Set(all.map(({ id }) => id))
  const seen = (message: ChatMessage) => (isOutdated(message) ? message.id : essenceOf(message))
  assertSame(
    held.filter((message) => existing.has(message.id) || !isOutdated(message)).map(seen),
    all.filter(({ ts }) => ts >= from && ts <= to).map(seen),
    `${device.name}'s thread`,
  )
}
