import { cutText } from '../../../shared/text.ts'

const TEXT_COUNTER_WITHIN = 200

export interface TextBudget {
  length: number
  over: number
  showCounter: boolean
  /** Where, in the untrimmed text, the part that fits ends. */
  fitsAt: number
}

/** White space at the ends isn't sent, and so doesn't count. */
export function textBudget(text: string, max = Infinity): TextBudget {
  const { length } = text.trim()
  const over = Math.max(0, length - max)
  const lead = text.length - text.trimStart().length
  const fitsAt = over > 0 ? cutText(text, lead + max).length : text.length
  return { length, over, showCounter: length >= max - TEXT_COUNTER_WITHIN, fitsAt }
}

export const textCounterLabel = (length: number, max: number): string => `${length} / ${max}`

export const textOverReason = (over: number): string =>
  `Too long by ${over} character${over === 1 ? '' : 's'} — shorten it to send`
