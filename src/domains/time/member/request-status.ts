// The line that tells a member where their request stands.
import { isolate } from '../../../../shared/bidi.ts'
import { DAY_MS, shortDate } from '../../../../shared/days.ts'
import type { HoursChangeRequestRecord, LeaveRequestRecord } from '../../../../shared/frames/index.ts'
import { calendarDayLabel } from '../../../../shared/time/calendar-days.ts'
import { leaveChargedMinutes } from '../../../../shared/time/leave/pricing.ts'
import { LEAVE_DECISION_DAYS } from '../../../../shared/time/limits.ts'
import { formatMinutes } from '../../../../shared/time/minutes.ts'
import { sumOf } from '../../../../shared/time/numbers.ts'
import type { TextPart } from '../../../../shared/time/phrases.ts'
import { askedPhrase, parseRequestState, type RequestState, requestAgeDays } from '../../../../shared/time/requests.ts'
import { type DeciderContext, deciderParts } from '../deciders.ts'
import { comesOutOfBalance } from './my-requests.ts'

export interface StatusContext extends DeciderContext {
  now: number
  /** Of the leave's type, where that is known. */
  deducts?: boolean
}

export interface RequestStatus {
  tone: 'pending' | 'overdue' | 'approved' | 'declined' | 'muted' | 'unknown'
  parts: TextPart[]
}

type AnyRequest = LeaveRequestRecord | HoursChangeRequestRecord
type Piece = string | TextPart[] | false | undefined

const status = (tone: RequestStatus['tone'], ...pieces: Piece[]): RequestStatus => ({
  tone,
  parts: pieces.flatMap((piece) => (typeof piece === 'string' ? [{ text: piece }] : piece || [])),
})

const UNKNOWN = status('unknown', 'This request is in a state this version of Palvorin can’t read yet.')

const on = (at: number | undefined): Piece => at !== undefined && ` on ${shortDate(at)}`

const by = (userId: string | undefined, { nameOf }: StatusContext): TextPart[] =>
  userId ? [{ text: ' by ' }, { text: nameOf(userId), name: true }] : []

const noteOf = ({ decisionNote }: AnyRequest): Piece => (decisionNote ? ` — “${isolate(decisionNote)}”` : undefined)

const waiting = ({ deciderIds, awayDeciderIds, createdAt }: AnyRequest, ctx: StatusContext, what: string): Piece[] => [
  deciderIds ? deciderParts(deciderIds, ctx, what, awayDeciderIds) : 'Waiting for a decision',
  ` · ${askedPhrase(requestAgeDays(createdAt, ctx.now))}`,
]

const decided = (tone: 'approved' | 'declined', word: string, request: AnyRequest, ctx: StatusContext) =>
  status(tone, word, by(request.decidedBy, ctx), on(request.decidedAt), noteOf(request))

const withdrawn = (byId: string | undefined, { decidedAt }: AnyRequest, { viewerId }: StatusContext) =>
  status('muted', !byId || byId === viewerId ? 'You withdrew this' : 'Withdrawn', on(decidedAt))

const returned = (minutes: number) => ` · ${formatMinutes(minutes)} returned`

function sickRefundParts(refunded: LeaveRequestRecord['sickRefunded'] = [], deducts = true): TextPart[] {
  const [first, last] = [refunded[0], refunded.at(-1)]
  if (!first || !last) return []
  const minutes = sumOf(refunded, (day) => day.minutes)
  const days = [...new Set([first.dayKey, last.dayKey])].map((day) => calendarDayLabel(day)).join(' – ')
  return [{ text: ` · sick ${days} while on leave${deducts && minutes > 0 ? returned(minutes) : ''}` }]
}

type LeaveRule = (request: LeaveRequestRecord, ctx: StatusContext, deducts: boolean) => RequestStatus

const LEAVE_STATUS: Record<RequestState, LeaveRule> = {
  pending(request, ctx, deducts) {
    const asked = waiting(request, ctx, 'approve your leave')
    if (!deducts) return status('pending', ...asked)
    if (requestAgeDays(request.createdAt, ctx.now) >= LEAVE_DECISION_DAYS) {
      const granted = ` · ${LEAVE_DECISION_DAYS} days without an answer — under Dutch law it now counts as granted`
      return status('overdue', ...asked, granted)
    }
    const due = shortDate(request.createdAt + LEAVE_DECISION_DAYS * DAY_MS)
    return status('pending', ...asked, ` · counts as granted on ${due} if nobody answers`)
  },

  approved: (request, ctx, deducts) =>
    status(
      'approved',
      'Approved',
      request.decidedBy !== ctx.viewerId && by(request.decidedBy, ctx),
      on(request.decidedAt),
      noteOf(request),
      ` · ${formatMinutes(request.minutes)}${deducts ? '' : ', not'} taken from your balance`,
      request.repricedAt !== undefined && ` · re-priced on ${shortDate(request.repricedAt)} after a contract change`,
      sickRefundParts(request.sickRefunded, deducts),
    ),

  declined: (request, ctx) => decided('declined', 'Declined', request, ctx),

  reversed(request, ctx, deducts) {
    const undoer = request.cancelledBy ?? request.decidedBy
    const who = undoer === ctx.viewerId ? ['You undid this'] : ['Undone', by(undoer, ctx)]
    return status(
      'muted',
      ...who,
      on(request.decidedAt),
      noteOf(request),
      deducts && returned(leaveChargedMinutes(request)),
    )
  },

  cancelled(request, ctx, deducts) {
    const { cancelledAt, cancelledBy, decidedBy } = request
    if (cancelledAt === undefined) return withdrawn(cancelledBy ?? decidedBy, request, ctx)
    const approver = decidedBy && decidedBy !== ctx.viewerId ? [' · approved', by(decidedBy, ctx)] : []
    return status(
      'muted',
      'You cancelled this',
      on(cancelledAt),
      ...approver,
      deducts && returned(leaveChargedMinutes(request)),
    )
  },
}

export function describeLeaveRequest(request: LeaveRequestRecord, ctx: StatusContext): RequestStatus {
  const state = parseRequestState(request.state)
  return state === request.state ? LEAVE_STATUS[state](request, ctx, comesOutOfBalance(request, ctx.deducts)) : UNKNOWN
}

export function describeScheduleRequest(request: HoursChangeRequestRecord, ctx: StatusContext): RequestStatus {
  const state = parseRequestState(request.state)
  if (state !== request.state) return UNKNOWN
  if (state === 'pending') return status('pending', ...waiting(request, ctx, 'approve this change'))
  if (state === 'approved') return decided(state, 'Approved', request, ctx)
  if (state === 'declined') return decided(state, 'Declined', request, ctx)
  return withdrawn(request.decidedBy, request, ctx)
}
