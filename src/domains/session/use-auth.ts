/*
 * Ties a session that is created once to the React tree: it feeds the session the current address,
 * redraws on its state and clears the account's leftovers when the account goes. While `checked`
 * is false, one effect looks for a stored login, and another reports each address so that a login
 * running for the old one is dropped.
 */
import { useEffect, useMemo } from 'react'
import { useLatest } from '../../ground/state/latest.ts'
import { useEndWithAccount, useForgetAtSignOut } from '../../ground/state/private-memory.ts'
import { useOnce, useStore } from '../../ground/state/store.ts'
import { useDismissAccountToasts, useDismissQuestion, useToast } from '../../ground/ui/feedback/index.ts'
import { forgetLastSubmits } from '../drafts/index.ts'
import { createSession } from './session.ts'
import { NOT_REMEMBERED } from './texts.ts'

/**
 * Eight seconds, after which the page stops waiting even if a stored token exists.
 */
const STORED_LOGIN_WAIT_MS = 8000

export type Auth = ReturnType<typeof useAuth>

/** With a stored login the gateway has a while to confirm it; without one there is nothing to wait for. */
function awaitStoredLogin(serverUrl: string, stopWaiting: () => void): () => void {
  const timer = setTimeout(stopWaiting, STORED_LOGIN_WAIT_MS)
  let cancelled = false
  const stored = window.palvorin?.auth.getToken(serverUrl) ?? Promise.resolve(null)
  void stored
    .catch((error) => console.warn('[auth] reading the stored login failed', error))
    .then((token) => {
      // A token leaves the timer running, so the gateway can still confirm it. No token, or a
      // failed read, ends the wait at once. `cancelled` keeps a late answer for an earlier address
      // from ending the wait for the present one.
      if (!token && !cancelled) stopWaiting()
    })
  return () => {
    cancelled = true
    clearTimeout(timer)
  }
}

/** The page's side of the login. Nothing is decided while the address is unknown. The actions never change. */
export function useAuth(serverUrl: string | null) {
  // The session outlives address changes, so it reads the address through this reference at each
  // call instead of keeping the first one.
  const address = useLatest(serverUrl)
  const toast = useToast()
  const dismissAccountToasts = useDismissAccountToasts()
  const dismissQuestion = useDismissQuestion()
  const session = useOnce(() =>
    createSession({
      serverUrl: () => address.current ?? '',
      onNotRemembered: () => toast(NOT_REMEMBERED, 'warn', { ofAccount: true }),
    }),
  )
  const state = useStore(session.state)
  const { self, authEpoch } = state
  // The epoch makes a second login by the same account a different key: `u1 0` becomes `u1 1`.
  useForgetAtSignOut(self && `${self.id} ${authEpoch}`)
  useEndWithAccount(() => {
    forgetLastSubmits()
    dismissAccountToasts()
    dismissQuestion()
  })

  useEffect(() => {
    if (serverUrl && !state.checked) return awaitStoredLogin(serverUrl, session.stopWaiting)
  }, [session, serverUrl, state.checked])

  useEffect(() => {
    if (serverUrl) session.onAddressChange(serverUrl)
  }, [session, serverUrl])

  return useMemo(() => ({ ...state, ...session.actions, serverUrl }), [state, session, serverUrl])
}
