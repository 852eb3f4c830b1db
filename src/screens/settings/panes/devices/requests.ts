import type { Bridge } from '../../../../../bridge/api.ts'
import type { HttpResult } from '../../../../../bridge/records.ts'

export const UNREACHABLE = 'Couldn’t reach the server. Are you online?'

/** Null when the call failed, or there is no main process to make it. */
export async function askServer(request: (bridge: Bridge) => Promise<HttpResult>): Promise<HttpResult | null> {
  try {
    return (window.palvorin && (await request(window.palvorin))) ?? null
  } catch (error) {
    console.warn('[devices] a request failed', error)
    return null
  }
}
