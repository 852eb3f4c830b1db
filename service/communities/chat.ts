// The messages of text channels.
import { hasPerm, PERM } from '../../shared/permissions.ts'
import { changesIn } from '../chat/changing.ts'
import { EDIT, PAGE, PIN, REACT, SEND } from '../chat/checks.ts'
import type { Address, ChatDomain, ChatKind, Right, Seat } from '../chat/kinds.ts'
import { markRead, sendHistory, sendPins } from '../chat/reading.ts'
import { relayTyping, send } from '../chat/sending.ts'
import { flag, id, time } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { on } from '../core/domain.ts'
import type { Caller } from '../core/peers.ts'
import { type Access, accessesOf, accessOf, everyoneIn, isPrivate, sees } from './access.ts'
import { type Channel, channels, channelsOf } from './records.ts'

/**
 * Maps permission bits to the rights that a seat carries. One bit may give several: a mask with
 * POST and MANAGE_MESSAGES becomes post, pin and moderate.
 */
const RIGHTS: [Right, bit: number][] = [
  ['post', PERM.POST],
  ['attach', PERM.ATTACH_FILES],
  ['react', PERM.ADD_REACTIONS],
  ['pin', PERM.MANAGE_MESSAGES],
  ['moderate', PERM.MANAGE_MESSAGES],
]

/** Doesn't check that they see the channel, so don't use it for an id that a client sent. */
export function seatIn({ userId, isBot, maskIn }: Access, channel: Channel): Seat {
  // The mask is worked out for this one channel, so a right that an override gives here doesn't
  // follow its holder into another channel.
  const mask = maskIn(channel)
  const rights = RIGHTS.flatMap(([right, bit]) => (hasPerm(mask, bit) ? right : []))
  const { id, communityId } = channel
  // A channel has a single thread, so its id serves as both `convoId` and `threadKey`, and
  // `convoIdOf` below can return its argument unchanged.
  return { kind: channelKind, userId, isBot, communityId, convoId: id, threadKey: id, rights }
}

/** The seat of someone who holds `bit` in that text channel. */
export function seatHolding(ctx: Context, userId: string, channelId: string, bit: number): Seat | undefined {
  // An unknown channel, a voice channel, a community without access and a missing bit all end in
  // undefined, so a caller can't tell them apart.
  const channel = channels(ctx).get(channelId)
  if (channel?.kind !== 'text') return undefined
  const access = accessOf(ctx, channel.communityId, userId)
  return access && hasPerm(access.maskIn(channel), bit) ? seatIn(access, channel) : undefined
}

/**
 * With `wanted`, each of those ids is looked up by itself and drops out unless it holds VIEW;
 * without it, everyone in the community who sees the channel gets a seat. A channel that no longer
 * exists has an empty audience.
 */
function audienceOf(ctx: Context, { convoId }: Seat, wanted?: ReadonlySet<string>): Seat[] {
  if (wanted) return [...wanted].flatMap((userId) => seatHolding(ctx, userId, convoId, PERM.VIEW) ?? [])
  const channel = channels(ctx).get(convoId)
  if (!channel) return []
  return everyoneIn(ctx, channel.communityId).flatMap((each) => (sees(each, channel) ? seatIn(each, channel) : []))
}

const where = ({ communityId, convoId }: Address) => ({ communityId, channelId: convoId })

/**
 * What the shared chat code needs to know of text channels: who has a seat, who hears of an event,
 * and how an event becomes a channel frame.
 */
export const channelKind: ChatKind = {
  name: 'channel',
  refPrefix: 'chan:',
  noSeatReason: 'not-member',
  seatAt: (ctx, userId, channelId) => seatHolding(ctx, userId, channelId, PERM.VIEW),
  // Makes no check of kind or sight, so voice channels and hidden ones are among the ids; `seatAt`
  // is what refuses those.
  convoIdsOf: (ctx, userId) =>
    accessesOf(ctx, userId).flatMap(({ community }) => channelsOf(ctx, community.id).map((channel) => channel.id)),
  convoIdOf: (threadKey) => threadKey,
  audienceOf,
  whereOf: where,
  sourceOf(ctx, { convoId }) {
    const channel = channels(ctx).get(convoId)
    // A private channel goes unnamed, since its name would tell of it to people who can't see it.
    return { sourceKind: 'channel', sourceName: channel && !isPrivate(channel) ? channel.name : undefined }
  },
  frames: {
    // The message itself already carries `communityId` and `channelId`, so they aren't added
    // beside it.
    message: (_, event) => ({ type: 'channel-message', ...event }),
    // An address made by `at` has no `communityId`, so a rejection names the channel alone.
    rejected: ({ convoId }, event) => ({ type: 'channel-rejected', channelId: convoId, ...event }),
    edited: (to, event) => ({ type: 'channel-edited', ...where(to), ...event }),
    deleted: (to, event) => ({ type: 'channel-deleted', ...where(to), ...event }),
    reaction: (to, event) => ({ type: 'channel-reaction', ...where(to), ...event }),
    pinned: (to, event) => ({ type: 'channel-pinned', ...where(to), ...event }),
    pins: (to, event) => ({ type: 'channel-pins', ...where(to), ...event }),
    // Receipts go out as `reads`, cut down to two fields, so that nothing else a receipt holds
    // reaches the clients.
    history: (to, { receipts, ...page }) => ({
      type: 'channel-history',
      ...where(to),
      ...page,
      reads: receipts.map(({ userId, upToTs }) => ({ userId, upToTs })),
    }),
    typing: (to, event) => ({ type: 'channel-typing', ...where(to), ...event }),
    receipt: (to, { userId, upToTs }) => ({ type: 'channel-receipt', ...where(to), userId, upToTs }),
  },
}

/** The channel's id alone says where a frame belongs; its `communityId` is never believed. */
const at = ({ userId }: Caller, channelId: string): Address => ({ kind: channelKind, userId, convoId: channelId })

const { edit, remove, react, pin } = changesIn(channelKind)

/**
 * Sending is left out because bots have their own version of it below. Pinning, listing pins and
 * marking as read are for people only.
 */
const FOR_PEOPLE_AND_BOTS = [
  on('channel-edit', EDIT, edit),
  on('channel-delete-msg', { messageId: id }, remove),
  on('channel-react', REACT, react),
  on('channel-typing', { channelId: id, isTyping: flag }, (ctx, caller, { channelId, isTyping }) =>
    relayTyping(ctx, at(caller, channelId), isTyping),
  ),
  on('channel-history-req', { channelId: id, ...PAGE }, (ctx, caller, frame) =>
    sendHistory(ctx, caller, at(caller, frame.channelId), frame),
  ),
]

/** Unlike a person, a bot may be allowed to post where it can't read. It then can't quote either. */
const postOnly: ChatKind = {
  ...channelKind,
  // Asks for POST in place of VIEW; everything else stays as in `channelKind`.
  seatAt: (ctx, botId, channelId) => seatHolding(ctx, botId, channelId, PERM.POST),
}

export const channelChat: ChatDomain = {
  chatKind: channelKind,
  frames: [
    ...FOR_PEOPLE_AND_BOTS,
    on('channel-send', { channelId: id, ...SEND }, (ctx, caller, frame) =>
      send(ctx, caller, at(caller, frame.channelId), frame),
    ),
    on('channel-pin', PIN, pin),
    on('channel-pins-req', { channelId: id }, (ctx, caller, { channelId }) =>
      sendPins(ctx, caller, at(caller, channelId)),
    ),
    on('channel-read', { channelId: id, upToTs: time }, (ctx, caller, { channelId, upToTs }) =>
      markRead(ctx, at(caller, channelId), upToTs),
    ),
  ],
  forBots: {
    frames: [
      ...FOR_PEOPLE_AND_BOTS,
      on('channel-send', { channelId: id, ...SEND }, (ctx, caller, frame) => {
        const to = at(caller, frame.channelId)
        // Sight is tried first, so a bot that can read the channel keeps its reply. A bot with
        // neither right also lands in the second branch, where `postOnly` finds no seat for it.
        if (channelKind.seatAt(ctx, to.userId, to.convoId)) send(ctx, caller, to, frame)
        else send(ctx, caller, { ...to, kind: postOnly }, { ...frame, replyToId: undefined })
      }),
    ],
  },
}
