import type { AiPermissionRecord } from './sync.ts'

const AI_PRIVACY_STATES = ['allowed', 'off', 'declined']

/** Pending requests are answered on their card, not under Privacy. */
export const aiPrivacyEntries = (records: readonly AiPermissionRecord[] | null): AiPermissionRecord[] | null =>
  records?.filter(({ state }) => AI_PRIVACY_STATES.includes(state)) ?? null

/** Every change of a consent names the version it saw, so that it can't undo a newer decision. */
export const aiPermissionVersion = (record?: AiPermissionRecord): number =>
  (record?.state === 'pending' ? record.requestedAt : record?.decidedAt) ?? -1

export const pendingAiRequestFrom = (records: readonly AiPermissionRecord[] | null, friendId: string) =>
  records?.find(({ fromUserId, state }) => fromUserId === friendId && state === 'pending')
