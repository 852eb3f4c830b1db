// What people say about themselves, and who gets to see it.

import { normaliseCustomStatus } from '../../shared/custom-status.ts'
import type { CustomStatus, ProfileRecord } from '../../shared/frames/index.ts'
import { isDiscriminator } from '../../shared/handles.ts'
import { IDENTITY_CHANGE_COOLDOWN_MS, MAX_BIO_LEN } from '../../shared/identity.ts'
import { cutText } from '../../shared/text.ts'
import { isValidTimeZone } from '../../shared/time/zones.ts'
import {
  type Account,
  accountByHandle,
  accountOf,
  accounts,
  freeNumber,
  handleOf,
  selfOf,
  updateAccount,
} from '../accounts/accounts.ts'
import { displayNameOf } from '../accounts/rules.ts'
import { memberOf } from '../communities/records.ts'
import { announceInCommunities } from '../communities/views.ts'
import { flag, id, optional, orNull, shaped, text, textUpTo, time } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, sendTo } from '../core/peers.ts'
import { groupsOf } from '../groups/records.ts'
import { announceGroup } from '../groups/views.ts'
import type { Frozen } from '../store/frozen.ts'
import { timeFactsOf } from '../time/absences.ts'
import { contactsOf } from './contacts.ts'
import { friendList, friendRecord, refuse } from './friends.ts'
import { announcePresence, presenceOf } from './presence.ts'
import { areFriends, related, relationOf } from './relations.ts'

const MAX_EMOJI_LEN = 32
const MAX_FORMER_HANDLES = 3
const MAX_MUTUALS_NAMED = 6

/**
 * The emoji may be left out, but expiresAt has to be there, either as a time or as null.
 */
const customStatus = shaped<CustomStatus>({ emoji: optional(textUpTo(MAX_EMOJI_LEN)), text, expiresAt: orNull(time) })

/**
 * The pattern is anchored at both ends, so the whole value must be 1 to 32 letters, digits,
 * underscores or hyphens: "sky-2" passes, "sky 2" and an empty string don't.
 */
const accent = (value: unknown): value is string => text(value) && /^[\w-]{1,32}$/.test(value)

const timeZone = (value: unknown): value is string => text(value) && isValidTimeZone(value)

/**
 * Stores the fields and sends the resulting record to the account's own user only. Nobody else
 * hears of it here, so a caller that changes something others can see has to announce it
 * afterwards.
 */
export function changeSelf(ctx: Context, { userId }: Pick<Caller, 'userId'>, fields: Partial<Account>): void {
  const account = updateAccount(ctx, userId, fields)
  sendTo(ctx, userId, { type: 'self-updated', self: selfOf(ctx, account) })
}

function refreshListsWith(ctx: Context, { userId }: Caller) {
  // The ids are in this order on purpose: it's the other person's row that decides, whatever its
  // relation is. A pending request or a block therefore brings a fresh list as much as a
  // friendship does.
  for (const otherId of accounts(ctx).keys()) {
    if (relationOf(ctx, otherId, userId)) sendTo(ctx, otherId, friendList(ctx, otherId))
  }
  // Members of a group or community needn't have any relation to this person, so the loop above
  // would miss them.
  for (const group of groupsOf(ctx, userId)) announceGroup(ctx, group)
  announceInCommunities(ctx, userId)
}

export function changeLooks(ctx: Context, caller: Caller, looks: Pick<Account, 'avatarAccent' | 'avatarUrl'>): void {
  changeSelf(ctx, caller, looks)
  refreshListsWith(ctx, caller)
}

/**
 * Checks run from cheap to costly, and nothing is stored until all have passed, so a refused
 * rename leaves the handle and the cooldown as they were.
 */
function rename(ctx: Context, caller: Caller, request: { displayName: string; discriminator?: string }) {
  const account = accountOf(ctx, caller.userId)
  const now = ctx.clock.now()
  const displayName = displayNameOf(request.displayName)
  // A request without a number means keeping the present one, if the new name allows it.
  const wanted = request.discriminator ?? account.discriminator
  if (!displayName) return refuse(caller, 'bad-name')
  if (!isDiscriminator(wanted)) return refuse(caller, 'bad-number')
  // An unchanged handle is still answered with the own record, but it starts no cooldown and adds
  // no former handle.
  if (displayName === account.displayName && wanted === account.discriminator) return changeSelf(ctx, caller, {})
  // An account that never changed its identity gives now minus -Infinity, which is Infinity, so
  // the cooldown can't hold it back.
  const sinceLastMs = now - (account.lastIdentityChangeAt ?? -Infinity)
  if (sinceLastMs < IDENTITY_CHANGE_COOLDOWN_MS) return refuse(caller, 'identity-too-soon')

  // Finding nobody, or finding this very account, counts as free. The comparison is by object
  // identity, so it relies on both lookups giving the same object for one account.
  const taken = (accountByHandle(ctx, displayName, wanted) ?? account) !== account
  // Only a number that was asked for is refused when taken. One that was merely kept is swapped
  // for a free number under the new name.
  if (taken && request.discriminator) return refuse(caller, 'number-taken')
  const discriminator = taken ? freeNumber(ctx, displayName) : wanted
  if (!discriminator) return refuse(caller, 'name-full')

  // The handle being left goes first and the oldest drops out: leaving D with C, B, A on record
  // keeps D, C, B.
  const formerHandles = [
    { handle: handleOf(account), until: now },
    ...account.formerHandles.slice(0, MAX_FORMER_HANDLES - 1),
  ]
  changeSelf(ctx, caller, { displayName, discriminator, formerHandles, lastIdentityChangeAt: now })
  refreshListsWith(ctx, caller)
}

/** A friend request shows the sender's profile to the receiver, but not the other way round. */
function maySee(ctx: Context, viewerId: string, userId: string) {
  // The third test reads the viewer's own row: "incoming" there means that this user sent the
  // viewer a request. The receiver's profile stays closed to the sender because the sender's row
  // doesn't say "incoming".
  return (
    viewerId === userId || contactsOf(ctx, userId).has(viewerId) || relationOf(ctx, viewerId, userId) === 'incoming'
  )
}

/**
 * Does no permission check of its own, so maySee has to come first.
 */
function profileOf(ctx: Context, userId: string, viewerId: string): Frozen<ProfileRecord> {
  const { bio, createdAt, formerHandles } = accountOf(ctx, userId)
  // On one's own profile every friend would count as mutual, so the list starts empty there.
  const theirFriends = userId === viewerId ? [] : related(ctx, userId, 'friend')
  const mutuals = theirFriends
    .filter((otherId) => areFriends(ctx, viewerId, otherId))
    .map((otherId) => ({ userId: otherId, displayName: accountOf(ctx, otherId).displayName }))
  // Spreading false adds nothing, so a viewer who isn't a contact gets no fields from presenceOf.
  // The count covers all mutual friends while the list is cut: with nine of them, mutualCount is 9
  // and six are named.
  return {
    ...friendRecord(ctx, userId, viewerId),
    ...(contactsOf(ctx, userId).has(viewerId) && presenceOf(ctx, userId, viewerId)),
    bio,
    createdAt,
    formerHandles,
    mutualCount: mutuals.length,
    mutuals: mutuals.slice(0, MAX_MUTUALS_NAMED),
  }
}

/** Only for a viewer who is in that company too. */
function hoursIn(ctx: Context, communityId: string | undefined, userId: string, viewerId: string) {
  // An empty result adds no fields when it's spread into the profile, so the viewer can't tell a
  // missing community from one that either person isn't in.
  if (!communityId || !memberOf(ctx, communityId, userId) || !memberOf(ctx, communityId, viewerId)) return {}
  const facts = timeFactsOf(ctx, { communityId, userId })
  return facts.workingHours ? { ...facts, workingHoursCommunityId: communityId } : {}
}

export const profile: Domain = {
  features: { schedulingZone: true },
  frames: [
    on('profile-request', { userId: id, communityId: optional(id) }, (ctx, caller, { userId, communityId }) => {
      // The request simply gets no answer, and profileOf, which looks up the account, isn't
      // reached.
      if (!maySee(ctx, caller.userId, userId)) return
      const hours = hoursIn(ctx, communityId, userId, caller.userId)
      caller.send({ type: 'profile-data', profile: { ...profileOf(ctx, userId, caller.userId), ...hours } })
    }),
    on('profile-update', { displayName: text, discriminator: optional(text) }, rename),
    on('set-bio', { bio: text }, (ctx, caller, { bio }) =>
      changeSelf(ctx, caller, { bio: cutText(bio.trim(), MAX_BIO_LEN) }),
    ),
    on('set-avatar-accent', { accent }, (ctx, caller, frame) =>
      changeLooks(ctx, caller, { avatarAccent: frame.accent }),
    ),
    on('set-custom-status', { status: orNull(customStatus) }, (ctx, caller, { status }) => {
      // The status has to be stored first, since announcePresence is handed only the user's id.
      changeSelf(ctx, caller, { customStatus: normaliseCustomStatus(status, ctx.clock.now()) })
      announcePresence(ctx, caller.userId)
    }),
    on('set-share-last-seen', { enabled: flag }, (ctx, caller, { enabled }) => {
      changeSelf(ctx, caller, { shareLastSeen: enabled, shareLastSeenSetAt: ctx.clock.now() })
      // The list and the group records are built anew for the caller alone. The third argument of
      // announceGroup keeps the other members from being sent anything.
      sendTo(ctx, caller.userId, friendList(ctx, caller.userId))
      for (const group of groupsOf(ctx, caller.userId)) announceGroup(ctx, group, [caller.userId])
    }),
    on('set-read-receipts', { enabled: flag }, (ctx, caller, { enabled }) =>
      changeSelf(ctx, caller, { readReceipts: enabled, readReceiptsSetAt: ctx.clock.now() }),
    ),
    on('set-scheduling-zone', { zone: orNull(timeZone) }, (ctx, caller, { zone }) =>
      changeSelf(ctx, caller, { schedulingZone: zone }),
    ),
  ],
}
