// The frames that are kept until the server answers them or is known to have read them.
import type { ClientFrame, ClientFrameOf, ServerFrame } from '../../../shared/frames/index.ts'
import { isAction } from './dropped-actions.ts'

const isMessage = (frame: ClientFrame): frame is ClientFrameOf<'dm-send' | 'group-send' | 'channel-send'> =>
  frame.type === 'dm-send' || frame.type === 'group-send' || frame.type === 'channel-send'

/** The nonce of a message to a person, a group or a channel; null for every other frame. */
export const plainSendNonce = (frame: ClientFrame): string | null => (isMessage(frame) && frame.clientNonce) || null

/** Without a nonce, a message that is written twice would be shown twice. */
export const isTracked = (frame: ClientFrame): boolean =>
  isMessage(frame) ? plainSendNonce(frame) !== null : isAction(frame.type) || onceOnly(frame) !== null

export function plainSettledNonce(frame: ServerFrame): string | undefined {
  switch (frame.type) {
    case 'dm':
    case 'group-message':
    case 'channel-message':
      return frame.message.clientNonce
    case 'dm-rejected':
    case 'group-rejected':
    case 'channel-rejected':
      return frame.clientNonce
    default:
      return undefined
  }
}

/**
 * What is never written twice: additions, which would then exist twice; and what isn't queued without a connection
 * either, since hours later it could undo what was decided meanwhile. What a screen waits for isn't listed.
 */
const ONCE_ONLY: readonly [what: string, ...types: ClientFrame['type'][]][] = [
  ['added a group', 'group-create'],
  ['added a community', 'community-create'],
  ['added a role', 'community-role-create'],
  ['added an invite link', 'community-invite-create'],
  ['added a channel', 'channel-create'],
  ['added an event', 'community-event-create'],
  ['changed a role', 'community-role-update'],
  ['changed a channel’s permissions', 'channel-set-override'],
  [
    'changed your company’s settings',
    'community-member-position-set',
    'community-schedule-policy-set',
    'member-schedule-set',
    'member-schedule-delete',
    'holiday-calendar-set',
    'holiday-calendar-delete',
    'holiday-day-override',
    'holiday-rule-set',
    'holiday-rule-delete',
    'working-rules-set',
    'working-rules-default-set',
    'working-rules-delete',
    'work-office-set',
    'work-office-delete',
    'work-limit-set',
    'work-locations-policy-set',
    'leave-type-set',
    'leave-type-archive',
    'leave-entitlement-set',
    'leave-carry-policy-set',
    'leave-payout-add',
    'leave-payout-delete',
    'sick-allowance-set',
    'sick-allowance-default-set',
    'sick-retention-set',
  ],
  [
    'changed an AI setting',
    'group-ai-set',
    'channel-ai-set',
    'set-ai-allow-all',
    'ai-permission-quiet',
    'ai-permission-presence',
    'ai-token-update',
  ],
  ['signed out a device', 'session-revoke'],
  ['signed out your other devices', 'session-revoke-others'],
]

const ONCE_ONLY_TYPES = new Map(ONCE_ONLY.flatMap(([what, ...types]) => types.map((type) => [type, what])))

/** What the person did with a frame that must not be written twice, such as "added a group"; null for all others. */
export const onceOnly = ({ type }: ClientFrame): string | null => ONCE_ONLY_TYPES.get(type) ?? null
