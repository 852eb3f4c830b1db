/*
 * Keeps the list of logins in a store and turns the actions into frames. Answers come back through
 * `handle`, which replaces the whole list. The `wanted` flag links the two: it is set by a request
 * and makes `handle` ask again at the next `auth-ok`.
 */
import type { ServerFrame } from '../../../shared/frames/index.ts'
import type { Send } from '../../ground/gateway/slice.ts'
import { createStore } from '../../ground/state/store.ts'
import type { SessionActions, SessionsApi } from './types.ts'

export function createSessionSync(send: Send) {
  const state = createStore<Pick<SessionsApi, 'sessions'>>({ sessions: null })
  let wanted = false

  const actions: SessionActions = {
    requestSessions() {
      // Set even if the send fails, so that the next `auth-ok` makes up for it.
      wanted = true
      send({ type: 'sessions-req' })
    },
    // The list stays in the store; only the repeated requests stop.
    releaseSessions() {
      wanted = false
    },
    revokeSession: (sessionId) => send({ type: 'session-revoke', sessionId }),
    revokeOtherSessions: () => send({ type: 'session-revoke-others' }),
  }

  return {
    state,
    actions,
    handle(frame: ServerFrame) {
      if (frame.type === 'sessions') state.set({ sessions: frame.sessions })
      if (frame.type === 'auth-ok' && wanted) actions.requestSessions()
    },
    reset() {
      // Otherwise the next account's `auth-ok` would send a request that nobody made for it.
      wanted = false
      state.set({ sessions: null })
    },
  }
}
