// The rules of AI access that both the page and the service apply.
import type { AiConsentRecord, AiDraftTarget } from './frames/ai.ts'

/** What a token may do. */
export const AI_CAP = {
  SEND_DM: 1,
  SEE_FRIENDS: 2,
  SEE_PRESENCE: 4,
  SEE_SCHEDULE: 8,
  SET_STATUS: 16,
  POST: 32,
} as const
export const AI_CAP_DEFAULT = AI_CAP.SEND_DM

export const MAX_AI_TOKEN_NAME_LEN = 32
/** A token may be given this many people, and this many places. */
export const MAX_AI_SCOPE_TARGETS = 50

export const hasAiCap = (caps: number, cap: number): boolean => (caps & cap) !== 0

/** For plain text, where no AI tag can stand beside the author's name. */
export const authorWithAi = (name: string, ai: object | undefined): string => (ai ? `${name} (AI)` : name)

/** Two conversations are the same when their keys are equal. */
export function aiPlaceKey(target: AiDraftTarget): string {
  if (target.kind === 'dm') return `d:${target.userId}`
  return target.kind === 'group' ? `g:${target.groupId}` : `c:${target.channelId}`
}

/** Every change of a consent names the version it saw, so that it can't undo a newer decision. */
export const aiPermissionVersion = (record?: Pick<AiConsentRecord, 'state' | 'requestedAt' | 'decidedAt'>): number =>
  (record?.state === 'pending' ? record.requestedAt : record?.decidedAt) ?? -1
