const TEXT_COUNTER_WITHIN = 200

export interface TextBudget {
  length: number
  over: number
  showCounter: boolean
}

/** White space at the ends isn't sent, and so doesn't count. */
export function textBudget(text: string, max: number): TextBudget {
  const { length } = text.trim()
  return { length, over: Math.max(0, length - max), showCounter: length >= max - TEXT_COUNTER_WITHIN }
}

export const textOverReason = (over: number): string =>
  `Too long by ${over} character${over === 1 ? '' : 's'} — shorten it to send`
