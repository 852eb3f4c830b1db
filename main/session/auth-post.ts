/*
 * Posts JSON to a chat server and turns the outcome into a result: the server's status and parsed
 * body, or status 0 with the name of an error. The address is checked first, so an unencrypted
 * connection to a public host is refused before anything is sent. Signing out takes the same path
 * with a shorter limit and passes on just the status.
 */
import type { HttpResult } from '../../bridge/records.ts'
import { isRecord, parseJson } from '../../shared/json.ts'
import { httpBase, isLocalOrPrivateHost, parseUrl } from '../../shared/server.ts'
import { answerText } from '../answer-text.ts'
import { withTimeLimit } from '../time-limit.ts'
import type { PostLogout } from './pending-sign-outs.ts'

const REQUEST_TIMEOUT_MS = 20_000
const LOGOUT_TIMEOUT_MS = 10_000

export function isAllowedServerUrl(serverUrl: string): boolean {
  const url = parseUrl(serverUrl)
  return url?.protocol === 'wss:' || (url?.protocol === 'ws:' && isLocalOrPrivateHost(url.hostname))
}

export type Fetch = (url: string, init: RequestInit) => Promise<Response>

/** Never fails. */
export type AuthPost = (serverUrl: string, path: string, body: unknown, timeoutMs?: number) => Promise<HttpResult>

async function resultOf(response: Response): Promise<HttpResult> {
  const body = parseJson(await answerText(response)) ?? {}
  // Without a usable date header this is NaN, and servedAt is left out. With one, the caller can
  // measure expiresAt against the server's own clock.
  const servedAt = Date.parse(response.headers.get('date') ?? '')
  const dated = isRecord(body) && 'expiresAt' in body && Number.isFinite(servedAt)
  return { status: response.status, body, ...(dated && { servedAt }) }
}

export function createAuthPost(fetch: Fetch): AuthPost {
  return async (serverUrl, path, body, timeoutMs = REQUEST_TIMEOUT_MS) => {
    if (!isAllowedServerUrl(serverUrl)) return { status: 0, body: { error: 'insecure-server-url' } }
    try {
      // The await keeps a rejection inside this try. Without it, a timeout would reach the caller
      // as an exception.
      return await withTimeLimit(timeoutMs, async (signal) => {
        const response = await fetch(httpBase(serverUrl) + path, {
          method: 'POST',
          headers: { 'Content-Type': 'application/json' },
          body: JSON.stringify(body),
          // A redirect would carry the password or the token to another address.
          redirect: 'error',
          // A cookie would outlive the sign-out, and go along with the next person's requests.
          credentials: 'omit',
          signal,
        })
        // The body is read inside the time limit, since a server can send headers and then never
        // finish.
        return resultOf(response)
      })
    } catch {
      return { status: 0, body: { error: 'network' } }
    }
  }
}

/**
 * Gives 0 when the server could not be reached, and 'refused' when the token may not be sent to
 * that address at all.
 */
export function createPostLogout(authPost: AuthPost): PostLogout {
  return async (serverUrl, token) =>
    isAllowedServerUrl(serverUrl)
      ? (await authPost(serverUrl, '/auth/logout', { token }, LOGOUT_TIMEOUT_MS)).status
      : 'refused'
}
