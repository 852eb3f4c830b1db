// What people and networks do, each move with its weight.
import type { ChatMessage } from '../../shared/frames/index.ts'
import type { Device, Surroundings } from './device.ts'
import type { Dice } from './dice.ts'

interface Turn extends Surroundings {
  device: Device
  /** One of the device's owner's friends. */
  friendId: string
}

/** A move on a message of the open thread. */
interface MessageTurn extends Turn {
  message: ChatMessage
}

type Move = [weight: number, play: (turn: Turn) => void]

const EMOJIS = ['👍', '🎉']

const actionsOf = (device: Device) => device.client.dms.actions

const inOpenThread = (play: (turn: Turn) => void) => (turn: Turn) => {
  const { openId } = turn.device.client.view
  if (openId) play({ ...turn, friendId: openId })
}

/** Mostly on one of the newest, as people do. */
const onMessage = (whose: 'own' | 'any', play: (turn: MessageTurn) => void) =>
  inOpenThread((turn) => {
    const { device, friendId, dice } = turn
    const held = device.state.dms[friendId]?.filter((m) => whose === 'any' || m.fromUserId === device.account.id) ?? []
    if (held.length > 0) play({ ...turn, message: dice.pick(dice.chance(0.6) ? held.slice(-3) : held) })
  })

function writeMany({ device, friendId, dice }: Turn) {
  for (let count = dice.below(35); count > 0; count--) device.write(friendId)
}

function edit({ device, message, dice }: MessageTurn) {
  device.unsent.push(`dm-edit ${message.id}`)
  actionsOf(device).editDm(message.id, `edited ${dice.below(1e6)}`, [], message.editedAt)
}

function remove({ device, message }: MessageTurn) {
  device.unsent.push(`dm-delete ${message.id}`)
  actionsOf(device).deleteDm(message.id)
}

function react({ device, message, dice }: MessageTurn) {
  const emoji = dice.pick(EMOJIS)
  const given = message.reactions?.some((each) => each.emoji === emoji && each.userId === device.account.id)
  device.unsent.push(`dm-react ${message.id}`)
  actionsOf(device).reactDm(message.id, emoji, !given)
}

function jump({ device, friendId, service, dice }: Turn) {
  const all = service.thread(device.account.id, friendId)
  if (all.length > 0) actionsOf(device).jumpToMessage(friendId, dice.pick(all).id)
}

/** Until the friends are listed, the screens offer nobody to open. */
function open({ device, friendId }: Turn) {
  if (device.client.friends.state.get().friends.length > 0) device.open(friendId)
}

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
  write: [14, inOpenThread(({ device, friendId }) => device.write(friendId))],
  'write many': [1, inOpenThread(writeMany)],
  reply: [3, onMessage('any', ({ device, friendId, message }) => device.write(friendId, message.id))],
  retry: [1, ({ device }) => device.retryFailed()],
  edit: [4, onMessage('own', edit)],
  delete: [4, onMessage('own', remove)],
  react: [4, onMessage('any', react)],
  'scroll up': [5, inOpenThread(({ device, friendId }) => actionsOf(device).loadOlderHistory(friendId))],
  'scroll down': [3, inOpenThread(({ device, friendId }) => actionsOf(device).loadNewerHistory(friendId))],
  jump: [4, inOpenThread(jump)],
  'give up a jump': [1, inOpenThread(({ device, friendId }) => actionsOf(device).cancelJump(friendId))],
  'return to the present': [2, inOpenThread(({ device, friendId }) => actionsOf(device).returnToPresent(friendId))],
  'hear from a phone': [2, (turn) => turn.service.postMany(turn.friendId, turn.device.account.id, turn.dice.below(90))],
  restart: [2, ({ device }) => device.restart()],
  wake: [3, ({ device }) => device.client.channel.gwRef.current?.verifyLiveness()],
  'get a new token': [1, ({ service, device }) => service.rotateToken(device.account.id)],
  'lose the link': [4, ({ device }) => device.network.cut()],
  'go offline': [2, goOffline],
  'fall silent': [3, fallSilent],
  'slow down': [2, ({ device, dice }) => device.network.change({ maxDelayMs: dice.pick([500, 4000, 25_000]) })],
  stutter: [2, ({ device }) => device.network.change({ repeats: 0.3 })],
  'come back online': [3, ({ device }) => device.network.change({ offline: false })],
  recover: [4, ({ device }) => device.network.heal()],
} satisfies Record<string, Move>

/** Each move as often as its weight, but only some of the moves: among all of them, a rare sequence never comes up. */
export const dealDeck = (dice: Dice) =>
  Object.entries<Move>(MOVES)
    .filter(([name]) => name === 'open' || dice.chance(0.5))
    .flatMap(([name, [weight, play]]) => Array.from({ length: weight }, () => ({ name, play })))
