import type { Bridge } from '../../../bridge/api.ts'
import { isRecord, parseJson } from '../../../shared/json.ts'
import { httpBase, JOIN_TOKEN } from '../../../shared/server.ts'

const UPLOAD_TIMEOUT_MS = 15_000

export interface Sender {
  serverUrl: string | null
  self: { userId: string; username: string } | null
}

async function post(stored: unknown, { serverUrl, self }: Sender): Promise<boolean> {
  if (!serverUrl) return false
  const report = self && isRecord(stored) ? { ...stored, user: { userId: self.userId, handle: self.username } } : stored
  const answer = await fetch(`${httpBase(serverUrl)}/crash`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify({ token: JOIN_TOKEN, report }),
    signal: AbortSignal.timeout(UPLOAD_TIMEOUT_MS),
  })
  return answer.ok
}

/** Returns whether the report can be deleted: the server accepted it, or it held nothing to send. */
export async function uploadOne(reports: Bridge['diagnostics'], id: string, sender: Sender): Promise<boolean> {
  try {
    const stored = parseJson((await reports.readReport(id)) ?? '')
    if (stored !== undefined && !(await post(stored, sender))) return false
    await reports.deleteReport(id)
    return true
  } catch (error) {
    console.warn(`[diagnostics] sending ${id} failed`, error)
    return false
  }
}
