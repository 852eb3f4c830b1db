import type { LoginPayload } from '../../../bridge/records.ts'
import { askLogin, type LoginOutcome } from './requests.ts'

const OVERTAKEN: LoginOutcome = { ok: false, error: 'failed' }

/**
 * Only the latest login counts, until a sign-out or another address overtakes it. The main process applies the same
 * rule, but may have answered just before. `onUnusedToken` is then called, once no login is running any more.
 */
export function createLoginAttempts(onUnusedToken: (serverUrl: string) => void) {
  let wanted: object | null = null
  let unusedTokenAt: string | null = null

  function reportUnusedToken() {
    if (wanted || unusedTokenAt === null) return
    onUnusedToken(unusedTokenAt)
    unusedTokenAt = null
  }

  return {
    async run(serverUrl: string, credentials: LoginPayload, remember: boolean): Promise<LoginOutcome> {
      const attempt = {}
      wanted = attempt
      const answer = await askLogin(serverUrl, credentials, remember)
      const outcome = wanted === attempt ? answer.outcome : OVERTAKEN
      if (wanted === attempt) wanted = null
      if (answer.tokenKept) unusedTokenAt = outcome.ok ? null : serverUrl
      reportUnusedToken()
      return outcome
    },

    /** Returns whether a login was running. */
    overtake(): boolean {
      const wasRunning = wanted !== null
      wanted = null
      return wasRunning
    },
  }
}
