// One set of rules serves every kind of conversation. A kind says who may be where, and what its frames are called.
import type {
  CallEvent,
  ChatMessage,
  EditedFields,
  ForwardSource,
  ServerFrame,
  TransferRecord,
} from '../../shared/frames/index.ts'
import type { Context } from '../core/context.ts'
import type { Domain } from '../core/domain.ts'
import { connectedIds, sendTo } from '../core/peers.ts'
import type { Frozen } from '../store/frozen.ts'
import { findMessage, type Message, placeOf, viewOf } from './messages.ts'

/** A conversation as one person names it. They may have no right to be there. */
export interface Address {
  kind: ChatKind
  userId: string
  /** The friend's user id, or the group's or channel's id. */
  convoId: string
  /** Of a channel; known only once they have a seat there. */
  communityId?: string
}

/** What a reader may do besides. "moderate" is deleting other people's messages. */
export type Right = 'post' | 'attach' | 'react' | 'pin' | 'moderate'

export const MEMBER_RIGHTS: readonly Right[] = ['post', 'attach', 'react', 'pin']

/** A conversation that this person may read now. */
export interface Seat extends Address {
  threadKey: string
  rights: readonly Right[]
  isBot?: boolean
}

/** How messages, mentions and typing mark a bot. */
export const botMark = ({ isBot }: Seat): 'bot' | undefined => (isBot ? 'bot' : undefined)

/** How far someone is known to have read, and when they did. */
export interface Receipt {
  userId: string
  upToTs: number
  readAt: number
}

type SentMessage = Frozen<ChatMessage>

interface ChatEvents {
  message: { message: SentMessage }
  rejected: { clientNonce?: string; reason: string }
  edited: Frozen<EditedFields> & { fromUserId: string }
  deleted: { messageId: string; mediaIds?: string[]; fromUserId?: string }
  reaction: { messageId: string; emoji: string; userId: string; add: boolean }
  pinned: { messageId: string; userId: string; pinned: boolean; pinnedAt?: number }
  pins: { messages: SentMessage[] }
  history: {
    messages: SentMessage[]
    hasMore: boolean
    hasMoreNewer: boolean
    before?: number
    aroundId?: string
    receipts: Receipt[]
    callEvents?: Frozen<CallEvent>[]
    fileTransfers?: TransferRecord[]
  }
  typing: { fromUserId: string; fromKind?: 'bot'; isTyping: boolean }
  receipt: Receipt
}

export interface ChatKind {
  name: 'dm' | 'group' | 'channel'
  /** Of the sealed threads, whose frames have the names of the plain ones. */
  secret?: true
  /** A reference to a conversation is this, followed by its `convoId`. */
  refPrefix: string
  /** The reason with which a send is refused to someone without a seat. */
  noSeatReason: string
  /** The one check of who may read. `convoId` may come from a client. */
  seatAt(ctx: Context, userId: string, convoId: string): Seat | undefined
  convoIdsOf(ctx: Context, userId: string): readonly string[]
  /** What this person would call the thread. It may be a thread of another kind: `seatAt` then finds nothing. */
  convoIdOf(threadKey: string, userId: string): string
  /** The seats of everyone who reads there, the given one included. Whoever isn't in `wanted` may be left out. */
  audienceOf(ctx: Context, seat: Seat, wanted?: ReadonlySet<string>): Seat[]
  /** The fields that tell the viewer where a message stands. */
  whereOf(viewer: Address, fromUserId: string): Pick<ChatMessage, 'toUserId' | 'groupId' | 'communityId' | 'channelId'>
  /** How a forward names this conversation. */
  sourceOf(ctx: Context, seat: Seat): Pick<ForwardSource, 'sourceKind' | 'sourceName'>
  /** The past calls, which go with each page of the history. */
  callsAt?(ctx: Context, seat: Seat): Frozen<CallEvent>[]
  /** Likewise the files that were offered outside any message. */
  transfersAt?(ctx: Context, seat: Seat): TransferRecord[] | undefined
  /** A message was stored and sent to everyone. */
  afterPost?(ctx: Context, author: Seat): void
  frames: { [Name in keyof ChatEvents]: (receiver: Address, event: ChatEvents[Name]) => Frozen<ServerFrame> }
}

/** A domain that brings a kind of conversation. Search, forwarding and the conversation list then know it. */
export interface ChatDomain extends Domain {
  chatKind: ChatKind
}

const isChatDomain = (domain: Domain): domain is ChatDomain => 'chatKind' in domain

export const chatKinds = (ctx: Context): ChatKind[] => ctx.domains.filter(isChatDomain).map(({ chatKind }) => chatKind)

export const refOf = ({ kind, convoId }: Address): string => kind.refPrefix + convoId

export const seatOf = (ctx: Context, { kind, userId, convoId }: Address): Seat | undefined =>
  kind.seatAt(ctx, userId, convoId)

/** Every conversation that this person may read. */
export const seatsOf = (ctx: Context, userId: string, kinds = chatKinds(ctx)): Seat[] =>
  kinds.flatMap((kind) => kind.convoIdsOf(ctx, userId).flatMap((convoId) => kind.seatAt(ctx, userId, convoId) ?? []))

export const othersAt = (ctx: Context, seat: Seat): Seat[] =>
  seat.kind.audienceOf(ctx, seat).filter(({ userId }) => userId !== seat.userId)

export interface Found {
  seat: Seat
  message: Message
}

/** Undefined unless the message is in a conversation of that kind which this person may read. */
export function locate(ctx: Context, kind: ChatKind, userId: string, messageId: string): Found | undefined {
  const seat = kind.seatAt(ctx, userId, kind.convoIdOf(placeOf(messageId).threadKey, userId))
  const message = seat && findMessage(ctx, seat.threadKey, messageId)
  return message && { seat, message }
}

export function locateByRef(ctx: Context, userId: string, { ref, messageId }: { ref: string; messageId: string }) {
  const kind = chatKinds(ctx).find(({ refPrefix }) => ref.startsWith(refPrefix))
  return kind && locate(ctx, kind, userId, messageId)
}

export const messageFor = (ctx: Context, viewer: Address, message: Message): SentMessage => ({
  ...viewOf(ctx, message, viewer.userId),
  ...viewer.kind.whereOf(viewer, message.fromUserId),
})

/** To every device of everyone who reads there, each frame as built for its receiver. */
export function tellAll(ctx: Context, seat: Seat, frameFor: (receiver: Seat) => Frozen<ServerFrame>): void {
  for (const receiver of seat.kind.audienceOf(ctx, seat, connectedIds(ctx))) {
    sendTo(ctx, receiver.userId, frameFor(receiver))
  }
}
