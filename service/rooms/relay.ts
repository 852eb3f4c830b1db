// Passes the frames of a room's members on. Sender and name are stamped here, and never taken from the client.
import {
  CONTROL_STEPS,
  type IceCandidate,
  type MediaState,
  type RoomClientFrame,
  type RoomServerFrame,
  type SessionDescription,
} from '../../shared/frames/room.ts'
import { MAX_TEXT_LEN } from '../../shared/limits.ts'
import { flag, id, oneOf, optional, orNull, type Shape, shaped, text, textUpTo, time } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, onAnySocket } from '../core/domain.ts'
import { answerJoin, type Join } from './joining.ts'
import { evict, type Member, memberAt, members, tellRoom } from './members.ts'

const MAX_EMOJI_LEN = 32

const description = shaped<SessionDescription>({ type: oneOf('offer', 'answer'), sdp: text })

const candidate = shaped<IceCandidate>({
  candidate: optional(text),
  sdpMid: optional(orNull(text)),
  sdpMLineIndex: optional(orNull(time)),
  usernameFragment: optional(orNull(text)),
})

/**
 * Wraps a handler so that it gets the member behind the socket. The member is looked up for each
 * frame, and a frame from a socket without one is dropped without an answer.
 */
const fromMember = <Fields>(
  type: RoomClientFrame['type'],
  shape: Shape<Fields>,
  handle: (ctx: Context, member: Member, frame: Fields) => void,
) =>
  onAnySocket(type, shape, (ctx, socket, frame) => {
    const member = memberAt(ctx, socket)
    if (member) handle(ctx, member, frame)
  })

const stamp = ({ record }: Member) => ({ from: record.id, name: record.name })

/**
 * The member map spans all rooms, so knowing an id isn't enough: the rooms must match. An unknown
 * id, another room and the sender's own id all give undefined.
 */
function neighbour(ctx: Context, sender: Member, to: string): Member | undefined {
  const member = members(ctx).get(to)
  return member !== sender && member?.roomId === sender.roomId ? member : undefined
}

/**
 * A neighbour can be without a socket for a while. The frame is then lost, not queued, and the
 * sender isn't told.
 */
const pass = (ctx: Context, sender: Member, to: string, frame: RoomServerFrame) =>
  neighbour(ctx, sender, to)?.socket?.send(frame)

/**
 * Frames are built anew from checked fields, so a `from` that a client adds never travels on.
 */
const negotiation = [
  ...(['offer', 'answer'] as const).map((type) =>
    fromMember(type, { to: id, sdp: description }, (ctx, sender, { to, sdp }) =>
      pass(ctx, sender, to, { type, from: sender.record.id, sdp }),
    ),
  ),
  fromMember('ice', { to: id, candidate }, (ctx, sender, frame) =>
    pass(ctx, sender, frame.to, { type: 'ice', from: sender.record.id, candidate: frame.candidate }),
  ),
]

const control = CONTROL_STEPS.map((type) =>
  fromMember(type, { to: id }, (ctx, sender, { to }) => {
    const other = neighbour(ctx, sender, to)
    if (!other) return
    // Just the request depends on the right; the other steps pass without it. mayControl is asked
    // each time, so a changed right counts from the next request. The refusal is stamped with the
    // other member, as if that member had answered.
    if (type !== 'control-request' || sender.mayControl()) other.socket?.send({ type, ...stamp(sender) })
    else sender.socket?.send({ type: 'control-deny', ...stamp(other), reason: 'not-allowed' })
  }),
)

/**
 * Handing the sender to tellRoom as the last argument leaves them out, as for state and typing.
 * Chat, reactions and hands go back to the sender as well.
 */
const sideFrames = [
  fromMember<MediaState>(
    'state',
    { videoOn: flag, micOn: flag, sharing: optional(oneOf('screen', 'window', null)), cameraOn: optional(flag) },
    (ctx, sender, { videoOn, micOn, sharing = null, cameraOn }) =>
      tellRoom(
        ctx,
        sender.roomId,
        { type: 'state', from: sender.record.id, videoOn, micOn, sharing, cameraOn },
        sender,
      ),
  ),
  fromMember('typing', { isTyping: flag }, (ctx, sender, { isTyping }) =>
    tellRoom(ctx, sender.roomId, { type: 'typing', ...stamp(sender), isTyping }, sender),
  ),
  fromMember('chat', { text: textUpTo(MAX_TEXT_LEN) }, (ctx, sender, frame) => {
    // The length limit applies before trimming. ' hi ' goes out as 'hi', and a text of mere spaces
    // becomes empty and is dropped.
    const line = frame.text.trim()
    if (line) tellRoom(ctx, sender.roomId, { type: 'chat', ...stamp(sender), text: line, ts: ctx.clock.now() })
  }),
  fromMember('reaction', { emoji: textUpTo(MAX_EMOJI_LEN) }, (ctx, sender, { emoji }) =>
    tellRoom(ctx, sender.roomId, { type: 'reaction', ...stamp(sender), emoji }),
  ),
  fromMember('hand', { up: flag }, (ctx, sender, { up }) =>
    tellRoom(ctx, sender.roomId, { type: 'hand', ...stamp(sender), up }),
  ),
]

/**
 * A join can't go through fromMember, because its socket has no member yet.
 */
export const roomRelay: Domain = {
  frames: [
    onAnySocket<Join>(
      'join',
      { room: id, token: optional(text), clientId: id, protocol: optional(time), sessionId: optional(id) },
      answerJoin,
    ),
    fromMember('restarting', {}, (ctx, member) => {
      // Nobody is told at this point. The time matters when the socket closes: soon after it, the
      // others hear peer-reconnecting instead of peer-left.
      member.restartingAt = ctx.clock.now()
    }),
    ...negotiation,
    ...control,
    ...sideFrames,
  ],
  loginEnded(ctx, sessionId, reason) {
    // Copied first, so that evictions can't change the list being walked. Comparing the session
    // spares the account's other logins.
    for (const member of [...members(ctx).values()]) if (member.sessionId === sessionId) evict(ctx, member, reason)
  },
}
