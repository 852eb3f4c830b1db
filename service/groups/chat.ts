// The messages of groups.
import { changesIn } from '../chat/changing.ts'
import { EDIT, PAGE, PIN, REACT, SEND } from '../chat/checks.ts'
import { type Address, type ChatDomain, type ChatKind, MEMBER_RIGHTS, type Seat } from '../chat/kinds.ts'
import { markRead, sendHistory, sendPins } from '../chat/reading.ts'
import { relayTyping, send } from '../chat/sending.ts'
import { flag, id, time } from '../core/check.ts'
import { on } from '../core/domain.ts'
import type { Caller } from '../core/peers.ts'
import { groups, groupsOf, groupWith } from './records.ts'

/** Doesn't check the membership, so don't use it for an id that a client sent. */
export const seatIn = (groupId: string, userId: string): Seat => ({
  kind: groupKind,
  userId,
  convoId: groupId,
  threadKey: groupId,
  rights: MEMBER_RIGHTS,
})

/**
 * What the shared chat code needs to know about groups: who has a seat, who hears of an event, and
 * how that event is worded as a frame. seatIn above may refer to it before this line because it
 * reads the constant only when called.
 */
const groupKind: ChatKind = {
  name: 'group',
  refPrefix: 'group:',
  noSeatReason: 'not-member',
  // This is where an id from a client meets the membership check. For an outsider or an unknown
  // group the result is undefined, and seatIn isn't called.
  seatAt: (ctx, userId, groupId) => groupWith(ctx, userId, groupId) && seatIn(groupId, userId),
  convoIdsOf: (ctx, userId) => groupsOf(ctx, userId).map((group) => group.id),
  // A group's thread is stored under the group's own id, so no conversion is needed.
  convoIdOf: (threadKey) => threadKey,
  // Members are read anew at each call, so someone just added is included. A group that no longer
  // exists has an empty audience instead of failing.
  audienceOf: (ctx, { convoId }) => (groups(ctx).get(convoId)?.memberIds ?? []).map((each) => seatIn(convoId, each)),
  whereOf: ({ convoId }) => ({ groupId: convoId }),
  // An unnamed group has an empty string as its name, which becomes undefined here.
  sourceOf: (ctx, { convoId }) => ({ sourceKind: 'group', sourceName: groups(ctx).get(convoId)?.name || undefined }),
  frames: {
    // Unlike the frames below, this one adds no groupId beside the event.
    message: (_, event) => ({ type: 'group-message', ...event }),
    rejected: ({ convoId }, event) => ({ type: 'group-rejected', groupId: convoId, ...event }),
    edited: ({ convoId }, event) => ({ type: 'group-edited', groupId: convoId, ...event }),
    deleted: ({ convoId }, event) => ({ type: 'group-deleted', groupId: convoId, ...event }),
    reaction: ({ convoId }, event) => ({ type: 'group-reaction', groupId: convoId, ...event }),
    pinned: ({ convoId }, event) => ({ type: 'group-pinned', groupId: convoId, ...event }),
    pins: ({ convoId }, event) => ({ type: 'group-pins', groupId: convoId, ...event }),
    // Receipts go out under the name "reads", cut down to who and up to when, so any other field
    // they carry stays behind.
    history: ({ convoId }, { receipts, ...page }) => ({
      type: 'group-history',
      groupId: convoId,
      ...page,
      reads: receipts.map(({ userId, upToTs }) => ({ userId, upToTs })),
    }),
    typing: ({ convoId }, event) => ({ type: 'group-typing', groupId: convoId, ...event }),
    receipt: ({ convoId }, { userId, upToTs }) => ({ type: 'group-receipt', groupId: convoId, userId, upToTs }),
  },
}

/**
 * An address is only a claim: it's built from the id as the client sent it and, unlike a seat,
 * carries no rights.
 */
const at = ({ userId }: Caller, groupId: string): Address => ({ kind: groupKind, userId, convoId: groupId })

/**
 * Bound to the group kind once, so they can be registered as handlers directly. A delete frame is
 * checked for its messageId alone, not for a groupId.
 */
const { edit, remove, react, pin } = changesIn(groupKind)

export const groupChat: ChatDomain = {
  chatKind: groupKind,
  frames: [
    on('group-send', { groupId: id, ...SEND }, (ctx, caller, frame) =>
      send(ctx, caller, at(caller, frame.groupId), frame),
    ),
    on('group-edit', EDIT, edit),
    on('group-delete', { messageId: id }, remove),
    on('group-react', REACT, react),
    on('group-pin', PIN, pin),
    on('group-typing', { groupId: id, isTyping: flag }, (ctx, caller, { groupId, isTyping }) =>
      relayTyping(ctx, at(caller, groupId), isTyping),
    ),
    on('group-history-req', { groupId: id, ...PAGE }, (ctx, caller, frame) =>
      sendHistory(ctx, caller, at(caller, frame.groupId), frame),
    ),
    on('group-pins-req', { groupId: id }, (ctx, caller, { groupId }) => sendPins(ctx, caller, at(caller, groupId))),
    on('group-read', { groupId: id, upToTs: time }, (ctx, caller, { groupId, upToTs }) =>
      markRead(ctx, at(caller, groupId), upToTs),
    ),
  ],
}
