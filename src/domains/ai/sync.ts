// Access for AI tools. Not built yet.
import type { RefObject } from 'react'
import type { AdvertisedPresence } from '../../../shared/frames/index.ts'
import { domainContext, inertSlice, type Slice, selectorHook } from '../../ground/gateway/slice.ts'
import { notBuilt } from '../../ground/state/later.ts'
import { NO_OWN_AI, type OwnAiApi } from './own.ts'

export interface AiEvents {
  /** `held` counts the messages that wait behind the request. */
  onAiRequest?(fromUserId: string, name: string, requestedAt: number, fromSnapshot: boolean, held?: number): void
}

interface AiSyncOptions extends AiEvents {
  /** Where the slice keeps the friends whose AI may write without notifying. */
  quietRef: RefObject<ReadonlySet<string>>
}

/** The presence that an AI tool set for the account. */
export interface AiStatus {
  presence: AdvertisedPresence
  tokenName: string
  at: number
}

/** Whether a friend's AI may write to the person. */
export interface AiPermissionRecord {
  fromUserId: string
  /** "pending", "allowed", "off", "declined", or one that this version doesn't know. */
  state: string
  requestedAt?: number
  decidedAt?: number
  quiet?: boolean
  seePresence?: boolean
  /** How many messages wait behind a pending request, and when they are deleted. */
  held?: number
  dropsAt?: number
}

export interface AiApi extends OwnAiApi {
  aiStatus: AiStatus | null
  /** Null until it has been loaded. */
  aiPermissions: readonly AiPermissionRecord[] | null
  requestAiPermissions(): void
  /** The server refuses the change unless the record is still in state `expect` at version `expectAt`. */
  setAiPermission(fromUserId: string, allow: boolean, expect: string, expectAt: number, seePresence?: boolean): void
  setAiQuiet(fromUserId: string, quiet: boolean): void
  setAiPresence(fromUserId: string, seePresence: boolean): void
}

const NONE = inertSlice<AiApi>({
  ...NO_OWN_AI,
  aiStatus: null,
  aiPermissions: null,
  requestAiPermissions: notBuilt,
  setAiPermission: notBuilt,
  setAiQuiet: notBuilt,
  setAiPresence: notBuilt,
})

export const useAiSync = (_options: AiSyncOptions): Slice<AiApi> => NONE

export const AiContext = domainContext<AiApi>('useAiApi')
export const useAiApi = selectorHook(AiContext)
