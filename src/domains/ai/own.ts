// The person's own AI tools: their tokens, what they did, and whom they reach. Not built yet.
import { notBuilt } from '../../ground/state/later.ts'
import type { ByKey } from '../../ground/state/records.ts'

export interface AiTokenRecord {
  id: string
  name: string
}

/** What a token may do. */
export type AiTokenSettings = Record<never, never>

/** Whether the person's AI can reach a friend. */
export interface AiReachRow {
  userId: string
  status: string
}

export type AiPlaceRef =
  { kind: 'group'; groupId: string } | { kind: 'channel'; communityId: string; channelId: string }

/** What an AI wrote that waits for its owner to send it. */
export interface AiDraftRecord {
  id: string
  tokenName: string
  target: AiPlaceRef | { kind: 'dm'; userId: string }
  body: string
}

/** Each list is null until it has been loaded, and is kept current until it is released. */
export interface OwnAiApi {
  aiTokens: readonly AiTokenRecord[] | null
  aiTokenCreating: boolean
  /** A new token's secret, which is shown once. */
  aiTokenReveal: { token: AiTokenRecord; secret: string } | null
  aiTokenProblem: string | null
  requestAiTokens(): void
  releaseAiTokens(): void
  createAiToken(name: string): void
  createAiTokenWithExpiry(name: string, expiry: 'never' | 'day' | 'week' | 'month', caps?: number): void
  clearAiTokenReveal(): void
  revokeAiToken(tokenId: string): void
  updateAiToken(tokenId: string, settings: AiTokenSettings): void
  /** The settings that the token's next change builds on. */
  aiSettingsBase(token: AiTokenRecord): AiTokenSettings

  aiActivity: readonly { id: string; tokenId: string }[] | null
  requestAiActivity(): void
  releaseAiActivity(): void
  deleteAiActivity(which: { entryId: string } | { tokenId: string }): void

  aiDrafts: readonly AiDraftRecord[] | null
  aiDraftResults: ByKey<{ outcome: string; message?: string }>
  sendAiDraft(draftId: string): void
  discardAiDraft(draftId: string): void

  aiReach: readonly AiReachRow[] | null
  aiAsking: ReadonlySet<string>
  aiAskResults: ByKey<{ outcome: string; message: string }>
  requestAiReach(): void
  releaseAiReach(): void
  askAiFriend(toUserId: string): void
}

export const NO_OWN_AI: OwnAiApi = {
  aiTokens: null,
  aiTokenCreating: false,
  aiTokenReveal: null,
  aiTokenProblem: null,
  aiActivity: null,
  aiDrafts: null,
  aiDraftResults: {},
  aiReach: null,
  aiAsking: new Set(),
  aiAskResults: {},
  requestAiTokens: notBuilt,
  releaseAiTokens: notBuilt,
  createAiToken: notBuilt,
  createAiTokenWithExpiry: notBuilt,
  clearAiTokenReveal: notBuilt,
  revokeAiToken: notBuilt,
  updateAiToken: notBuilt,
  aiSettingsBase: notBuilt,
  requestAiActivity: notBuilt,
  releaseAiActivity: notBuilt,
  deleteAiActivity: notBuilt,
  sendAiDraft: notBuilt,
  discardAiDraft: notBuilt,
  requestAiReach: notBuilt,
  releaseAiReach: notBuilt,
  askAiFriend: notBuilt,
}
