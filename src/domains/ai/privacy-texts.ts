// What is said about the friends whose AI the person has answered.
import { isolate } from '../../../shared/bidi.ts'
import { plural } from '../../../shared/text.ts'

export const AI_PRESENCE_LABEL = 'Can see when I’m online'
export const AI_PRESENCE_HINT = 'Their AI can tell whether you’re online, away or busy.'
export const AI_QUIET_LABEL = 'Deliver quietly'
export const AI_QUIET_HINT = 'Their AI’s messages arrive without a notification.'
export const AI_DECLINED_ALLOW_HINT =
  'Their AI tool can send you messages for them again, each with a small AI tag. It can’t read your messages.'
export const AI_ALLOW_ALL_LABEL = 'Let any friend’s AI message me'
export const AI_ALLOW_ALL_HINT =
  'No request first; every message keeps its AI tag. Their AIs can also see when you’re online.'
export const AI_ALLOW_ALL_ON_NOTE =
  'Anyone whose AI messages you appears below, with their own switches. Turning this off keeps them there.'

export const aiPresenceLabelFor = (name: string): string => `Let ${isolate(name)}’s AI see when I’m online`
export const aiQuietLabelFor = (name: string): string => `Deliver ${isolate(name)}’s AI messages quietly`
export const aiDeclinedText = (name: string): string => `You declined AI messages from ${isolate(name)}`
export const aiDeclinedAllowLabelFor = (name: string): string => `Allow AI messages from ${isolate(name)}`
export const aiDeclinedCancelLabelFor = (name: string): string => `Cancel allowing AI messages from ${isolate(name)}`

export const aiAccessPrivacyPointer = (where: string): string =>
  `Getting AI messages from a friend? Switch them off or make them quiet in ${where}.`

export function aiPeopleSummary(entries: readonly { on: boolean; declined?: boolean }[]): string {
  const allowed = entries.filter(({ on }) => on).length
  const declined = entries.filter((entry) => entry.declined).length
  const counts = Object.entries({ allowed, off: entries.length - allowed - declined, declined })
  const parts = counts.flatMap(([word, count]) => (count > 0 ? `${count} ${word}` : []))
  return `${plural(entries.length, 'friend')} · ${parts.join(', ')}`
}
