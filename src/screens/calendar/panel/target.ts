// The pages of the side panel.
import { isolate } from '../../../../shared/bidi.ts'
import { calendarDayLabel } from '../../../../shared/time/calendar-days.ts'
import type { ConfirmOptions } from '../../../ground/ui/feedback/index.ts'
import { DISCARD_EVENT } from '../../../widgets/events/index.ts'

/**
 * Targets stay plain data: CalendarPanel turns them into a string with JSON.stringify and uses
 * that as the React key and the focus key.
 */
export type CalendarPanelTarget =
  | { kind: 'form' | 'mytime' | 'inbox' | 'workPattern' }
  | { kind: 'event' | 'hoursAsk' | 'item'; id: string }
  | { kind: 'hours' | 'day'; day: string }
  | { kind: 'memberDay' | 'work'; userId: string; day: string }
  | { kind: 'corrections'; userId: string }

/** Undefined for a page that holds no draft. */
function draftKey(page: CalendarPanelTarget): string | undefined {
  // Member and day are both part of the key: work:bea:2026-03-02 and work:bea:2026-03-03 are two
  // drafts, so going from one to the other asks first.
  if (page.kind === 'memberDay' || page.kind === 'work') return `${page.kind}:${page.userId}:${page.day}`
  if (page.kind === 'hours') return `hours:${page.day}`
  return page.kind === 'workPattern' ? page.kind : undefined
}

/**
 * The event form is not counted here. usePanel treats it separately when a switch is asked for.
 */
export const holdsDraft = (page: CalendarPanelTarget): boolean => draftKey(page) !== undefined

/** Whether both are the page of one draft. */
export const samePage = (a: CalendarPanelTarget, b: CalendarPanelTarget): boolean =>
  holdsDraft(a) && draftKey(a) === draftKey(b)

/** Names a page that Back returns to. */
export function panelPageLabel(page: CalendarPanelTarget, today: string): string {
  // Kinds not named in this function are labelled Event, so a new kind of page that others lead
  // back to needs its own line.
  if (page.kind === 'day' || page.kind === 'work') return calendarDayLabel(page.day, today)
  if (page.kind === 'corrections') return 'Corrections'
  return page.kind === 'inbox' ? 'Waiting for you' : 'Event'
}

/**
 * Only pages that can lose input get here, so the last wording serves both work and workPattern.
 */
function discardWords({ kind }: CalendarPanelTarget, memberName: string) {
  if (kind === 'form') return DISCARD_EVENT
  if (kind === 'hours')
    return { title: 'Discard this change to your hours?', body: 'The days you edited are not sent.' }
  // The one wording that uses the member's name. Pages without a userId never read it.
  return kind === 'memberDay'
    ? { title: `Discard this change to ${isolate(memberName)}’s day?`, body: 'The hours you typed are not saved.' }
    : { title: 'Discard this change to where you work?', body: 'What you picked is not saved.' }
}

export const discardQuestion = (page: CalendarPanelTarget, memberName: string): ConfirmOptions => ({
  ...discardWords(page, memberName),
  confirmLabel: 'Discard',
  cancelLabel: 'Keep editing',
})
