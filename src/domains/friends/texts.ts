import { isolate } from '../../../shared/bidi.ts'
import type { FriendErrorCode } from '../../../shared/frames/index.ts'
import { IDENTITY_CHANGE_COOLDOWN_DAYS } from '../../../shared/identity.ts'
import { MAX_DISPLAY_NAME_LEN, MIN_DISPLAY_NAME_LEN } from '../../../shared/limits.ts'
import type { ConfirmOptions } from '../../ground/ui/feedback/index.ts'

export const HANDLE_SHAPE_PROBLEM = 'Include the #number too — handles look like Name#1234.'
export const FRIEND_REQUEST_WAITING = 'Waiting for them to accept'
export const FRIEND_REQUEST_SENT_NEXT = 'You can message them once they accept.'

/** Why a name or number was refused. */
export const IDENTITY_ERRORS = {
  'bad-name': `Display name must be ${MIN_DISPLAY_NAME_LEN}–${MAX_DISPLAY_NAME_LEN} characters and can’t contain “#”.`,
  'bad-number': 'A #number must be exactly 4 digits.',
  'number-taken': 'That Name#number is taken — pick a different number.',
  'identity-too-soon': `You can only change your name or #number once every ${IDENTITY_CHANGE_COOLDOWN_DAYS} days.`,
  'name-full': 'That display name is full — try a slightly different one.',
} satisfies Partial<Record<FriendErrorCode, string>>

const FRIEND_ERRORS = new Map<string, string>(
  Object.entries({
    ...IDENTITY_ERRORS,
    'not-found': 'No one with that handle — check the name and #number.',
    'already-friends': "You're already friends.",
    'request-pending': 'A request is already pending.',
    'no-request': 'That request no longer exists.',
    'you-blocked': "You've blocked this user — unblock them first.",
  } satisfies Record<FriendErrorCode, string>),
)

export const friendErrorText = (code: string): string => FRIEND_ERRORS.get(code) ?? 'Could not complete that.'

export const incomingRequestsLine = (names: readonly string[]): string =>
  names.length === 1
    ? `${isolate(names[0] ?? '')} wants to be your friend.`
    : `${names.length} people want to be your friend.`

export const cancelFriendRequestConfirm = (name: string): ConfirmOptions => ({
  title: `Cancel your friend request to ${isolate(name)}?`,
  body: 'They won’t see it any more. You can send a new one later.',
  confirmLabel: 'Cancel request',
  cancelLabel: 'Keep waiting',
})

export const removeFriendConfirm = (name: string): ConfirmOptions => ({
  title: `Remove ${isolate(name)}?`,
  body: "You'll no longer be friends. You can send them a new request to reconnect later.",
  confirmLabel: 'Remove',
})

export const blockUserConfirm = (name: string): ConfirmOptions => ({
  title: `Block ${isolate(name)}?`,
  body: "They'll be removed from your friends and won't be able to add or message you directly. You can unblock them anytime from the Blocked tab.",
  confirmLabel: 'Block',
})
