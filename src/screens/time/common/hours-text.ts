// How every field for a number of hours reads its text.
import { useState } from 'react'
import { MAX_LEAVE_ENTITLEMENT_MINUTES } from '../../../../shared/time/limits.ts'
import { formatMinutes } from '../../../../shared/time/minutes.ts'

/** Narrower than `Number`, which would also read "0x10" and "0b1". */
const DECIMAL = /^[+-]?(\d+\.?\d*|\.\d+)(e[+-]?\d+)?$/i

export type ParsedHours =
  { minutes: number; error?: undefined } | { minutes?: undefined; error: 'number' | 'range' } | null

/** Null for an empty text. A comma serves as the decimal mark too. */
export function parseEntitlementHours(text: string): ParsedHours {
  const typed = text.trim().replace(',', '.')
  if (typed === '') return null
  if (!DECIMAL.test(typed) || !Number.isFinite(Number(typed))) return { error: 'number' }
  const minutes = Math.round(Number(typed) * 60)
  return minutes < 0 || minutes > MAX_LEAVE_ENTITLEMENT_MINUTES ? { error: 'range' } : { minutes: Math.abs(minutes) }
}

const HINTS = {
  number: 'Enter a number of hours, for example 80.',
  range: `Up to ${formatMinutes(MAX_LEAVE_ENTITLEMENT_MINUTES)}.`,
}

export function hoursHint(text: string): string {
  const error = parseEntitlementHours(text)?.error
  return error ? HINTS[error] : ''
}

/** A field's text, which follows the stored value until something else is typed. */
export function useFollowedText(stored: string) {
  const [text, setText] = useState(stored)
  const [followed, setFollowed] = useState(stored)
  if (followed !== stored) {
    setFollowed(stored)
    if (text === followed) setText(stored)
  }
  return [text, setText] as const
}
