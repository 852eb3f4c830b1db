/*
 * Turns a friend's reach status into the text, tone and sort position of their row. One ordered
 * table supplies all three, so moving an entry in it also changes how friends are sorted. The row
 * view then lays the outcome of the last ask over the status text.
 */
import { isolate } from '../../../shared/bidi.ts'
import type { AiAskResult } from './state.ts'

export const AI_REACH_LABEL = 'Who your AI can reach'
export const AI_REACH_HINT =
  'Ask a friend ahead of time, so they can answer before your AI needs them. Nothing is sent but the question.'
export const AI_REACH_EMPTY = 'You have no friends yet.'
export const AI_ASK_LABEL = 'Ask now'
export const aiAskLabelFor = (name: string): string => `Ask ${isolate(name)} now`

const UNREACHABLE = { status: '', text: 'Can’t be reached', tone: 'neutral' } as const

const AI_REACH_ORDER = [
  { status: 'can_message', text: 'Can message', tone: 'ok' },
  { status: 'asked', text: 'Asked · waiting for an answer', tone: 'warn' },
  { status: 'ask', text: 'Will be asked first', tone: 'neutral' },
  { status: 'needs_update', text: 'Needs to update Palvorin', tone: 'warn' },
  { status: 'turned_off', text: 'Turned off your AI', tone: 'danger' },
  { status: 'declined', text: 'Declined your AI', tone: 'danger' },
  UNREACHABLE,
] as const

/**
 * An unknown status becomes UNREACHABLE, the very object that ends the table. rankOf therefore
 * finds it at index 6; a copy would give -1 and sort first.
 */
const lookOf = (status: string) => AI_REACH_ORDER.find((row) => row.status === status) ?? UNREACHABLE
const rankOf = (status: string) => AI_REACH_ORDER.indexOf(lookOf(status))
const aiReachStatusText = (status: string) => lookOf(status).text

export const aiReachTone = (status: string) => lookOf(status).tone

type Named = { name: string; status: string }

/**
 * Equal ranks subtract to 0, which is falsy, so the name decides.
 */
export const aiReachCompare = (a: Named, b: Named): number =>
  rankOf(a.status) - rankOf(b.status) || a.name.localeCompare(b.name)

/** The result of an ask counts only while the friend may still be asked. */
export function aiReachRowView(status: string, lastAsk?: AiAskResult) {
  const result = status === 'ask' ? lastAsk : undefined
  const refused = result?.outcome === 'refused'
  // An empty or absent message falls back to the status text. With status 'ask', a refusal leaves
  // canAsk true unless it is final.
  return {
    text: result?.message || aiReachStatusText(status),
    refused,
    canAsk: status === 'ask' && !(refused && result.final),
  }
}
