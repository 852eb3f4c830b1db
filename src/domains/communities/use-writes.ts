import type { ClientFrame } from '../../../shared/frames/index.ts'
import { type NonceWriteOptions, useInFlightOn, useNonceWriteOn } from '../../ground/gateway/writes.ts'
import { useCommunitiesApi } from './context.ts'

const useClaim = () => useCommunitiesApi((api) => api.claimCommunityError)

/** Follows a write that carries a fresh nonce. Its refusal is shown by the screen instead of a toast. */
export const useNonceWrite = (options: NonceWriteOptions = {}) => useNonceWriteOn(useClaim(), options)

/** Follows a write whose refusal names `ref`. The caller says when it has landed. */
export const useInFlight = (frameType: ClientFrame['type'], ref?: string | null) =>
  useInFlightOn(useClaim(), frameType, ref)
