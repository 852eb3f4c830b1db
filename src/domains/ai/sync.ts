// Access for AI tools. The server keeps and enforces all of it; the page never speaks to a tool itself.
import { type Clock, systemClock } from '../../../shared/clock.ts'
import type { ServerFrame } from '../../../shared/frames/index.ts'
import { domainContext, type Slice, selectorHook, useSlice } from '../../ground/gateway/slice.ts'
import { patched } from '../../ground/state/records.ts'
import { createStore } from '../../ground/state/store.ts'
import { createConsent } from './consent.ts'
import { createDrafts } from './drafts.ts'
import { createReach } from './reach.ts'
import { type AiCore, type AiState, type AiSyncOptions, NO_AI } from './state.ts'
import { createTokens } from './tokens.ts'

/**
 * Joins four parts around one store. They share the core, which reads options at each use, so a
 * changed callback or friend list takes effect without rebuilding the slice.
 */
export function createAiSync(options: () => AiSyncOptions, clock: Clock = systemClock) {
  const state = createStore(NO_AI)
  const core: AiCore = {
    clock,
    options,
    // The result of send is discarded, so a part can't learn from it whether a frame went out; it
    // relies on answers and timeouts.
    send: (frame) => void options().send(frame),
    get: state.get,
    patch: (changes) => state.update((held) => patched(held, changes)),
  }
  const parts = [createTokens(core), createConsent(core), createDrafts(core), createReach(core)] as const
  // Taken by position, so the order must match the array above.
  const [tokens, consent, drafts, reach] = parts

  return {
    state,
    actions: { ...tokens.actions, ...consent.actions, ...drafts.actions, ...reach.actions },
    handle(frame: ServerFrame) {
      // Every part is offered each frame and picks by type; 'ai-status' is then stored here.
      for (const part of parts) part.handle(frame)
      if (frame.type !== 'ai-status') return
      // The time is when the frame was handled here, not a time taken from the frame.
      core.patch({ aiStatus: { presence: frame.presence, tokenName: frame.tokenName, at: clock.now() } })
    },
    reset() {
      // Timers and flags live in the parts, outside the store, so emptying the store alone would
      // leave them running.
      for (const part of parts) part.reset()
      state.set(NO_AI)
    },
    start: () => reach.reset,
  }
}

export type AiApi = AiState & ReturnType<typeof createAiSync>['actions']

export const useAiSync = (options: AiSyncOptions): Slice<AiApi> => useSlice(options, createAiSync)

export const AiContext = domainContext<AiApi>('useAiApi')
export const useAiApi = selectorHook(AiContext)
