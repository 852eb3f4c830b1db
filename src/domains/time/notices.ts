// The wording of what the server tells someone about leave, hours and sickness.
import { isolate } from '../../../shared/bidi.ts'
import type { TimeNotice, TimeNoticeNames } from '../../../shared/frames/index.ts'
import { plural } from '../../../shared/text.ts'
import { timeSpanLabel } from '../../../shared/time/calendar-days.ts'
import { formatMinutes } from '../../../shared/time/minutes.ts'
import type { Roster } from '../communities/index.ts'

const UNKNOWN_NAME = 'Someone'
/**
 * An outcome that isn't listed reads as "declined", so a new kind of decision needs its own entry
 * here.
 */
const VERBS = new Map([
  ['approved', 'approved'],
  ['reversed', 'undone'],
])

/**
 * Someone missing from the roster, or a roster that isn't there, gives the unknown name. `byName`
 * is left out altogether without a `byUserId`, which lets the text of a decision drop its "By"
 * part.
 */
export function timeNoticeNamesOf({ item, byUserId }: TimeNotice, roster: Roster | undefined): TimeNoticeNames {
  const nameOf = (userId = '') => isolate(roster?.[userId]?.displayName ?? UNKNOWN_NAME)
  return { subjectName: nameOf(item.userId), ...(byUserId && { byName: nameOf(byUserId) }) }
}

/**
 * Builds the title and body of every kind, then picks one pair by `notice.kind`. An empty span
 * drops out together with its separator.
 */
export function timeNoticeLines(
  notice: TimeNotice,
  { subjectName = UNKNOWN_NAME, byName }: TimeNoticeNames,
  today: string,
) {
  // The defaults exist because all texts are built whatever the kind, so a notice without an age,
  // minutes or outcome must still get through the lines that use them.
  const { item, ageDays = 0, minutes = 0, outcome = '' } = notice
  const isLeave = item.kind === 'leave'
  const what = isLeave ? 'time off' : 'hours change'
  const request = isLeave ? 'Time off request' : 'Hours change request'
  const span = timeSpanLabel(item.fromDay, item.toDay, today)
  const withSpan = (text?: string) => [text, span].filter(Boolean).join(' · ')

  const lines = {
    request: [request, withSpan(subjectName)],
    escalated: [request, withSpan(`${subjectName} — the people who usually decide are away`)],
    nudge: [
      `${subjectName}’s ${what} request has waited ${plural(ageDays, 'day')}`,
      withSpan(isLeave ? 'Under Dutch law it counts as granted after 14 days' : 'Waiting for a decision'),
    ],
    step: ['An absence follow-up is due', span ? `Due ${span} · see the calendar` : 'See the calendar'],
    // A sickness is nothing for a lock screen, so this names no person and no days.
    absence: ['Someone on your team is away', 'See who in the calendar'],
    cancelled: [`${subjectName} cancelled their time off`, withSpan('Approved earlier')],
    decided: [`Your ${what} was ${VERBS.get(outcome) ?? 'declined'}`, withSpan(byName && `By ${byName}`)],
    expiry: [
      `${formatMinutes(minutes)} of your leave is due to expire`,
      span ? `It expires on ${span} — plan time off before then to use it` : 'Plan time off to use it',
    ],
  } as const
  // The annotation makes the compiler check that whichever kind is picked yields exactly a title
  // and a body.
  const [title, body]: readonly [string, string] = lines[notice.kind]
  return { title, body }
}
