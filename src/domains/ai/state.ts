import type { RefObject } from 'react'
import type { Clock } from '../../../shared/clock.ts'
import type {
  AdvertisedPresence,
  AiActivityEntry,
  AiConsentRecord,
  AiDraftRecord,
  AiDraftTarget,
  AiReachRow,
  AiTokenRecord,
  FriendRecord,
} from '../../../shared/frames/index.ts'
import type { Send } from '../../ground/gateway/slice.ts'
import type { ByKey } from '../../ground/state/records.ts'

export interface AiTokenReveal {
  token: AiTokenRecord
  secret: string
}

export interface AiDraftResult {
  draftId: string
  outcome: string
  message?: string
}

/** An outcome that wasn't a refusal, until a view has told it. */
export interface AiDraftNotice extends AiDraftResult {
  target: AiDraftTarget
  at: number
}

export interface AiAskResult {
  outcome: string
  message?: string
  /** Asking again won't help. */
  final?: true
}

/** The presence that an AI tool set for the account. */
export interface AiStatus {
  presence: AdvertisedPresence
  tokenName: string
  at: number
}

/** Each list is null until it has been loaded. */
export interface AiState {
  aiTokens: readonly AiTokenRecord[] | null
  /** The only place where a token's secret is held. */
  aiTokenReveal: AiTokenReveal | null
  aiTokenProblem: string | null
  aiTokenCreating: boolean
  aiPermissions: readonly AiConsentRecord[] | null
  aiActivity: readonly AiActivityEntry[] | null
  aiDrafts: readonly AiDraftRecord[] | null
  /** Only refusals, by draft. */
  aiDraftResults: ByKey<AiDraftResult>
  aiDraftNotices: readonly AiDraftNotice[]
  aiStatus: AiStatus | null
  aiReach: readonly AiReachRow[] | null
  aiAsking: ReadonlySet<string>
  aiAskResults: ByKey<AiAskResult>
}

export const NO_AI: AiState = {
  aiTokens: null,
  aiTokenReveal: null,
  aiTokenProblem: null,
  aiTokenCreating: false,
  aiPermissions: null,
  aiActivity: null,
  aiDrafts: null,
  aiDraftResults: {},
  aiDraftNotices: [],
  aiStatus: null,
  aiReach: null,
  aiAsking: new Set(),
  aiAskResults: {},
}

export interface AiEvents {
  /** `held` counts the messages that wait behind the request. */
  onAiRequest?(fromUserId: string, name: string, requestedAt: number, fromSnapshot: boolean, held?: number): void
}

export interface AiSyncOptions extends AiEvents {
  send: Send
  friendsRef: Readonly<RefObject<readonly Pick<FriendRecord, 'userId' | 'displayName'>[]>>
  /** Where the slice keeps the friends whose AI may write without notifying. */
  quietRef?: RefObject<ReadonlySet<string>>
}

/** What the slice's parts share. */
export interface AiCore {
  clock: Clock
  options(): AiSyncOptions
  send(frame: Parameters<Send>[0]): void
  get(): AiState
  patch(changes: Partial<AiState>): void
}

/** Returns the same record when nothing is dropped. */
export function keepKeys<Value>(record: ByKey<Value>, stays: (key: string) => boolean): ByKey<Value> {
  const kept = Object.entries(record).filter(([key]) => stays(key))
  return kept.length === Object.keys(record).length ? record : Object.fromEntries(kept)
}
