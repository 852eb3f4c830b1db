import type { ServerFrame } from '../../shared/frames/index.ts'
import { isRecord, parseJson } from '../../shared/json.ts'

type Check = (value: unknown) => boolean

const text: Check = (value) => typeof value === 'string'
const number: Check = (value) => typeof value === 'number'
const optional = (check: Check) => (value: unknown) => value === undefined || value === null || check(value)
const listOf = (check: Check) => (value: unknown) => Array.isArray(value) && value.every(check)
const withFields = (checks: Record<string, Check>) => (value: unknown) =>
  isRecord(value) && Object.entries(checks).every(([name, check]) => check(value[name]))

const user = withFields({ id: text })
const iceServer = withFields({ urls: (urls) => text(urls) || listOf(text)(urls) })
const echo = withFields({ message: isRecord })

/** The fields that the gateway reads itself. What only a domain reads is that domain's to check. */
const SHAPES = new Map<string, Check>([
  ['auth-ok', withFields({ self: user, sessionId: optional(text), features: optional(isRecord) })],
  ['auth-failed', withFields({ minVersion: optional(text) })],
  ['rejected', withFields({ reason: text })],
  ['session-token', withFields({ token: text })],
  ['turn-credentials', withFields({ iceServers: listOf(iceServer), ttlSec: optional(number) })],
  ['features-update', withFields({ features: optional(isRecord) })],
  ['self-updated', withFields({ self: user })],
  ['update-available', withFields({ version: text })],
  ['dm', echo],
  ['group-message', echo],
  ['channel-message', echo],
])

const isFrame = (value: unknown): value is ServerFrame =>
  isRecord(value) && typeof value.type === 'string' && (SHAPES.get(value.type)?.(value) ?? true)

/** Null for a text that is no frame. A type that this version doesn't know passes, and nobody acts on it. */
export function parseFrame(frameText: string): ServerFrame | null {
  const value = parseJson(frameText)
  return isFrame(value) ? value : null
}
