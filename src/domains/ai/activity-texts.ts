import { isolate } from '../../../shared/bidi.ts'

export const AI_ACTIVITY_EMPTY = 'Nothing yet. Entries are kept for 30 days.'
export const AI_ACTIVITY_CLEAR = 'Delete all of this AI’s activity'
export const AI_ACTIVITY_FOOTNOTE = 'Kept for 30 days. Never the text of a message.'
export const AI_REMOVED_ACTIVITY_LABEL = 'Activity of removed tokens'
export const AI_REMOVED_ACTIVITY_HINT = 'What tokens you revoked, or that expired, did in their last 30 days.'
export const AI_REMOVED_ACTIVITY_EMPTY = 'Nothing from removed tokens.'

/** `target` is empty, or starts with a blank. */
const ACTIVITY_TEXTS: Partial<Record<string, (target: string) => string>> = {
  'dm-sent': (target) => `Sent a message to${target}`,
  'dm-held': (target) => `Asked to message${target} (held until they answer)`,
  drafted: (target) => `Drafted a message for${target}`,
  posted: (target) => `Posted in${target}`,
  'status-set': () => 'Set your status',
  'saw-friends': () => 'Looked at your friend list',
  'saw-presence': () => 'Looked at who’s online',
  'saw-schedule': () => 'Looked at your schedule',
  'saw-places': () => 'Looked at the places it may post',
}

export const aiActivityText = (kind: string, target?: string): string =>
  ACTIVITY_TEXTS[kind]?.(target ? ` ${isolate(target)}` : '') ?? 'Did something this app doesn’t know yet'

export const aiActivityCountText = (count = 1): string => (count > 1 ? ` · ${count} times` : '')
