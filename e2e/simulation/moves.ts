// What people and networks do, each move with its weight.
import type { ChatMessage } from '../../shared/frames/index.ts'
import { isGroup, storedThread } from './conversations.ts'
import type { Device, Surroundings } from './device.ts'
import type { Dice } from './dice.ts'

interface Turn extends Surroundings {
  device: Device
  /** One of the device's owner's friends. */
  friendId: string
  /** One of the conversations that the owner is in. */
  convoId: string
  /** The group that people leave and are added to. No device writes there: leaving gives up what waits. */
  clubId: string
  /** Never leaves the club. */
  keeperId: string
}

/** A move on a message of the open thread. */
interface MessageTurn extends Turn {
  message: ChatMessage
}

type Move = [weight: number, play: (turn: Turn) => void]

const EMOJIS = ['👍', '🎉']

const inOpenThread = (play: (turn: Turn) => void) => (turn: Turn) => {
  const { openId } = turn.device.client.view
  if (openId) play({ ...turn, convoId: openId })
}

const whereWritable = (play: (turn: Turn) => void) =>
  inOpenThread((turn) => {
    if (turn.convoId !== turn.clubId) play(turn)
  })

/** Mostly on one of the newest, as people do. */
const onMessage = (whose: 'own' | 'any', play: (turn: MessageTurn) => void) =>
  whereWritable((turn) => {
    const { device, convoId, dice } = turn
    const held =
      device.state.messages[convoId]?.filter((m) => whose === 'any' || m.fromUserId === device.account.id) ?? []
    if (held.length > 0) play({ ...turn, message: dice.pick(dice.chance(0.6) ? held.slice(-3) : held) })
  })

function writeMany({ device, convoId, dice }: Turn) {
  for (let count = dice.below(35); count > 0; count--) device.write(convoId)
}

function edit({ device, convoId, message, dice }: MessageTurn) {
  const newBody = `edited ${dice.below(1e6)}`
  device.lastEdits.set(message.id, newBody)
  device.unsettledEdits.set(message.id, newBody)
  device.in(convoId).edit(message.id, newBody, message.editedAt ?? 0)
}

function remove({ device, convoId, message }: MessageTurn) {
  device.unsettledDeletions.add(message.id)
  device.in(convoId).remove(message.id)
}

function react({ device, convoId, message, dice }: MessageTurn) {
  const emoji = dice.pick(EMOJIS)
  const given = message.reactions?.some((each) => each.emoji === emoji && each.userId === device.account.id)
  device.unsent.push(message.id)
  device.in(convoId).react(message.id, emoji, !given)
}

function jump({ device, convoId, service, dice }: Turn) {
  const all = storedThread(service, device.account.id, convoId)
  if (all.length > 0) device.in(convoId).jumpTo(dice.pick(all).id)
}

/** Until the friends are listed, the screens offer nobody to open. */
function open({ device, convoId }: Turn) {
  if (device.client.friends.state.get().friends.length > 0) device.open(convoId)
}

function hearFromPhone({ service, device, convoId, keeperId, dice }: Turn) {
  if (isGroup(convoId)) service.postManyInGroup(keeperId, convoId, dice.below(90))
  else service.postMany(convoId, device.account.id, dice.below(90))
}

function leaveClub({ device, clubId, keeperId }: Turn) {
  if (device.account.id !== keeperId) device.client.groups.actions.leaveGroup(clubId)
}

const addToClub = ({ device, clubId, friendId }: Turn) => device.client.groups.actions.addGroupMember(clubId, friendId)

function goOffline({ device }: Turn) {
  device.network.change({ offline: true })
  device.network.cut()
}

function fallSilent({ device, dice }: Turn) {
  device.network.silence(...dice.pick([['up'], ['down'], ['up', 'down']] as const))
}

const MOVES = {
  open: [5, open],
  close: [2, ({ device }) => device.open(null)],
  'turn to or from the window': [3, ({ device }) => device.setFocus(!device.client.view.focused)],
  write: [14, whereWritable(({ device, convoId }) => device.write(convoId))],
  'write many': [1, whereWritable(writeMany)],
  reply: [3, onMessage('any', ({ device, convoId, message }) => device.write(convoId, message.id))],
  retry: [1, ({ device }) => device.retryFailed()],
  edit: [4, onMessage('own', edit)],
  delete: [4, onMessage('own', remove)],
  react: [4, onMessage('any', react)],
  'scroll up': [5, inOpenThread(({ device, convoId }) => device.in(convoId).loadOlder())],
  'scroll down': [3, inOpenThread(({ device, convoId }) => device.in(convoId).loadNewer())],
  jump: [4, inOpenThread(jump)],
  'give up a jump': [1, inOpenThread(({ device, convoId }) => device.in(convoId).cancelJump())],
  'return to the present': [2, inOpenThread(({ device, convoId }) => device.in(convoId).returnToPresent())],
  'hear from a phone': [2, hearFromPhone],
  'leave the club': [2, leaveClub],
  'add to the club': [4, addToClub],
  restart: [2, ({ device }) => device.restart()],
  wake: [3, ({ device }) => device.client.channel.gwRef.current?.verifyLiveness()],
  'get a new token': [1, ({ service, device }) => service.rotateToken(device.account.id)],
  'lose the link': [4, ({ device }) => device.network.cut()],
  'go offline': [2, goOffline],
  'fall silent': [3, fallSilent],
  'slow down': [2, ({ device, dice }) => device.network.change({ maxDelayMs: dice.pick([500, 4000, 25_000]) })],
  'come back online': [3, ({ device }) => device.network.change({ offline: false })],
  recover: [4, ({ device }) => device.network.heal()],
} satisfies Record<string, Move>

/** Each move as often as its weight, but only some of the moves: among all of them, a rare sequence never comes up. */
export const dealDeck = (dice: Dice) =>
  Object.entries<Move>(MOVES)
    .filter(([name]) => name === 'open' || dice.chance(0.5))
    .flatMap(([name, [weight, play]]) => Array.from({ length: weight }, () => ({ name, play })))
