import type { HttpResult } from '../../bridge/records.ts'
import { parseJson } from '../../shared/json.ts'
import { httpBase, isLocalOrPrivateHost, parseUrl } from '../../shared/server.ts'
import type { PostLogout } from './pending-sign-outs.ts'

const REQUEST_TIMEOUT_MS = 20_000
const LOGOUT_TIMEOUT_MS = 10_000

export function isAllowedServerUrl(serverUrl: string): boolean {
  const url = parseUrl(serverUrl)
  return url?.protocol === 'wss:' || (url?.protocol === 'ws:' && isLocalOrPrivateHost(url.hostname))
}

/** Never fails. Follows no redirect: that would carry the password or the token to another address. */
export async function authPost(
  serverUrl: string,
  path: string,
  body: unknown,
  timeoutMs = REQUEST_TIMEOUT_MS,
): Promise<HttpResult> {
  if (!isAllowedServerUrl(serverUrl)) return { status: 0, body: { error: 'insecure-server-url' } }
  try {
    const response = await fetch(httpBase(serverUrl) + path, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(body),
      redirect: 'error',
      signal: AbortSignal.timeout(timeoutMs),
    })
    return { status: response.status, body: parseJson(await response.text()) ?? {} }
  } catch {
    return { status: 0, body: { error: 'network' } }
  }
}

export const postLogout: PostLogout = async (serverUrl, token) =>
  isAllowedServerUrl(serverUrl)
    ? (await authPost(serverUrl, '/auth/logout', { token }, LOGOUT_TIMEOUT_MS)).status
    : 'refused'
