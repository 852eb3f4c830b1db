// Naming the people who can act on someone's time.
import { isolate } from '../bidi.ts'
import { plural } from '../text.ts'

/** A piece of a sentence. A name is drawn bold, in its own direction. */
export interface TextPart {
  text: string
  name?: boolean
}

/** "Ada or Bo", "Ada, Bo or 2 others" */
export function namesList(userIds: readonly string[], nameOf: (userId: string) => string): string {
  const names = userIds
    .map((userId) => nameOf(userId))
    .sort((a, b) => a.localeCompare(b))
    .map(isolate)
  if (names.length <= 2) return names.join(' or ')
  return `${names.slice(0, 2).join(', ')} or ${plural(names.length - 2, 'other')}`
}

export const ownerOrAboveParts = (ownerName: string | null | undefined, what: 'leave' | 'working hours'): TextPart[] =>
  ownerName
    ? [{ text: ownerName, name: true }, { text: ` (the owner), or someone above you who manages ${what}` }]
    : [{ text: `The owner, or someone above you who manages ${what}` }]
