// What is said when a friend's AI asks to write to the person.
import { isolate } from '../../../shared/bidi.ts'
import { fullDate } from '../../../shared/days.ts'

export const AI_REQUEST_DETAIL =
  'Their AI tool writes for them and the message shows as theirs, with a small AI tag. It can’t read your messages. If you allow it, you can switch it off any time in your privacy settings.'

export const AI_CARD_PRESENCE_LABEL = 'Also let their AI see when I’m online'

export const aiRequestText = (name: string): string => `${isolate(name)} wants to use AI to send you messages.`

/**
 * One held message without a date reads "… has 1 message waiting for you. It arrives if you tap
 * Allow." With three and a date it reads "3 messages", "They arrive" and "are deleted on" that
 * date.
 */
export function aiHeldLine(name: string, held: number, dropsAt?: number): string {
  // Noun, pronoun and verb are picked together so that they agree in number.
  const [what, arrives, is] =
    held === 1 ? ['1 message', 'It arrives', 'is'] : [`${held} messages`, 'They arrive', 'are']
  // Only undefined leaves the date out; a dropsAt of 0 would still be printed.
  const when = dropsAt === undefined ? '' : `, and ${is} deleted on ${fullDate(dropsAt)} if you don’t answer`
  return `${isolate(name)}’s AI has ${what} waiting for you. ${arrives} if you tap Allow${when}.`
}

/**
 * With nothing held, the sentence about deletion is dropped. One reads "The message waiting", two
 * read "The 2 messages waiting".
 */
export function aiDenyConfirm(name: string, held = 0) {
  const what = held === 1 ? 'message' : `${held} messages`
  const loss = held > 0 ? `The ${what} waiting for you will be deleted unread. ` : ''
  return {
    title: `Don’t allow ${isolate(name)}’s AI?`,
    body: `${loss}Their AI won’t be able to message you, and it won’t ask again while you’re friends. You can still allow it later under AI messages in your settings.`,
    confirmLabel: 'Don’t allow',
  }
}

export const aiStoppedText = (name: string): string =>
  `AI messages from ${isolate(name)} are off. Turn them back on in Settings › Privacy.`
