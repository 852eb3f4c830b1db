const encoder = new TextEncoder()

export const utf8ByteLength = (text: string): number => encoder.encode(text).length

/** At most `max` UTF-16 units, never ending in half a character. */
export function cutText(text: string, max: number): string {
  if (text.length <= max) return text
  const splitsPair = (text.codePointAt(max - 1) ?? 0) > 0xffff
  return text.slice(0, splitsPair ? max - 1 : max)
}

/** "1 day", "2 days" */
export const plural = (count: number, unit: string): string => `${count} ${unit}${count === 1 ? '' : 's'}`
