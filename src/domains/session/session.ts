import type { UserRecord } from '../../../shared/frames/index.ts'
import type { SignOutReason } from '../../ground/gateway/connection-host.ts'
import { patched } from '../../ground/state/records.ts'
import { createStore } from '../../ground/state/store.ts'
import { claimLegacyDrafts } from '../drafts/index.ts'
import { clearSecretLimitsLines } from '../secret/index.ts'
import { createLoginAttempts } from './login-attempts.ts'
import { askResetLink, askSignup, askVerifyLink, type Outcome } from './requests.ts'
import { type LoginError, SIGN_OUT_NOTICE } from './texts.ts'

interface SessionState {
  self: UserRecord | null
  /** False until it is known whether a stored login still holds. */
  checked: boolean
  /** Grows at every sign-in by the form and every sign-out by the person. What belongs to one login starts over then. */
  authEpoch: number
  /** Why the server ended the last session. */
  signOutNotice: string | null
}

interface SessionHost {
  serverUrl(): string
  /** The person asked to stay signed in, and the login couldn't be stored. */
  onNotRemembered(): void
}

async function notifyInBackground(notice: string): Promise<void> {
  const notifications = window.palvorin?.notifications
  if (notifications && !(await notifications.isFocused()))
    notifications.show({ title: 'Palvorin signed out', body: notice })
}

const warn = (what: string) => (error: unknown) => console.warn(`[auth] ${what} failed`, error)

/** Holds who is signed in, and the actions that sign in and out. */
export function createSession(host: SessionHost) {
  const state = createStore<SessionState>({ self: null, checked: false, authEpoch: 0, signOutNotice: null })
  const change = (changes: Partial<SessionState>) => state.update((before) => patched(before, changes))
  let runningSignOuts = 0
  const attempts = createLoginAttempts((serverUrl) => {
    if (!state.get().self) window.palvorin?.auth.logout(serverUrl).catch(warn('revoking an unused login'))
  })

  function enter(self: UserRecord, authEpoch = state.get().authEpoch) {
    claimLegacyDrafts(self.id)
    change({ self, checked: true, signOutNotice: null, authEpoch })
  }

  function leave(changes?: Partial<SessionState>) {
    clearSecretLimitsLines() // stored, so they outlast a login that ran out while the program was closed
    change({ self: null, checked: true, ...changes })
  }

  function endedByServer(reason?: SignOutReason) {
    attempts.overtake()
    leave()
    window.palvorin?.auth.logout(host.serverUrl()).catch(warn('forgetting the ended session'))
    // The server also ends the session that the person is just signing out of: that is no news.
    if (runningSignOuts > 0 || !reason) return
    if (reason === 'auth-failed' && state.get().signOutNotice) return
    change({ signOutNotice: SIGN_OUT_NOTICE[reason] })
    notifyInBackground(SIGN_OUT_NOTICE[reason]).catch(warn('telling of the sign-out'))
  }

  const actions = {
    /** What the gateway learns: the account, or that the server ended the session. */
    onAuth: (self: UserRecord | null, reason?: SignOutReason): void => (self ? enter(self) : endedByServer(reason)),

    async login(email: string, password: string, remember: boolean): Promise<Outcome<LoginError>> {
      const outcome = await attempts.run(host.serverUrl(), { email, password }, remember)
      if (!outcome.ok) return outcome
      enter(outcome.self, state.get().authEpoch + 1)
      if (remember && !outcome.remembered) host.onNotRemembered()
      return { ok: true }
    },

    async logout(): Promise<void> {
      const { authEpoch } = state.get()
      attempts.overtake()
      runningSignOuts++
      try {
        await window.palvorin?.auth.logout(host.serverUrl())
        // A slow server can hold the answer back until the next person has signed in.
        if (state.get().authEpoch === authEpoch) leave({ signOutNotice: null, authEpoch: authEpoch + 1 })
      } finally {
        runningSignOuts--
      }
    },

    signup: (displayName: string, email: string, password: string, inviteCode?: string) =>
      askSignup(host.serverUrl(), { displayName, email, password, inviteCode }),
    requestReset: (email: string) => askResetLink(host.serverUrl(), email),
    requestVerify: (email: string) => askVerifyLink(host.serverUrl(), email),
  }

  function onAddressChange(serverUrl: string) {
    // Asking for the new address's token makes the main process drop the login too.
    if (attempts.overtake()) window.palvorin?.auth.getToken(serverUrl).catch(warn('dropping a login'))
  }

  return { state, actions, onAddressChange, stopWaiting: () => change({ checked: true }) }
}
