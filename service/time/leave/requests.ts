// Asking for leave, deciding it, and taking it back.

import type { AbsenceSpan, LeaveAsk, LeaveSpan } from '../../../shared/frames/index.ts'
import { PERM } from '../../../shared/permissions.ts'
import { type TimeAbilityContext, timeAbility } from '../../../shared/time/abilities.ts'
import { rangesOverlap } from '../../../shared/time/calendar-days.ts'
import { approvedLeaveCover, type LeavePrice } from '../../../shared/time/leave/pricing.ts'
import { leaveSpanDays, leaveWindow } from '../../../shared/time/leave/window.ts'
import { MAX_TEAM_ABSENCE_RANGE_DAYS } from '../../../shared/time/limits.ts'
import { TIME_REFUSALS } from '../../../shared/time/refusals.ts'
import { transitionRefusal } from '../../../shared/time/requests.ts'
import { holdsAny } from '../../communities/access.ts'
import type { Asked } from '../../communities/actors.ts'
import { audit, personAsTarget } from '../../communities/audit.ts'
import { IN_COMMUNITY } from '../../communities/checks.ts'
import { membersOf } from '../../communities/records.ts'
import { REFUSALS } from '../../communities/refusals.ts'
import { flag, id, oneOf, optional, shaped, text } from '../../core/check.ts'
import { type Context, newId } from '../../core/context.ts'
import { type Domain, on } from '../../core/domain.ts'
import { absencesOf, isRecent } from '../absences.ts'
import { changePerson } from '../changes.ts'
import { DAYS, NO_REQUEST, noteOf, noteRefusal, number, ON_REQUEST, rangeRefusal } from '../checks.ts'
import { horizonOf } from '../company.ts'
import { itemOf, notify, notifyDeciders, notifyOutcome } from '../deciders.ts'
import { inCompany } from '../guard.ts'
import { type Person, personOf } from '../person.ts'
import { approvedLeaveOf, type LeaveRequest, leaveRequests, leaveTypes } from '../records.ts'
import { type Asker, asSubject, type Colleague, colleagueOf, refusalOf, type TimeAction } from '../rights.ts'
import { whoOf } from '../tables.ts'
import { deductsNow, priceBesideSickness, priceFor, refundSickDays, settle } from './ledger.ts'
import { leaveQueueFrame, ownLeaveFrame } from './views.ts'

/**
 * Answers a request for a type that is missing or archived.
 */
const NO_TYPE = 'That leave type is no longer offered.'
const NOT_APPROVED = 'Only approved leave can be taken back.'

/**
 * Words the days for the audit entries: a request of one day gives just '2024-05-06', a longer one
 * '2024-05-06 to 2024-05-08'.
 */
const daysOf = ({ fromDay, toDay }: LeaveRequest) => (fromDay === toDay ? fromDay : `${fromDay} to ${toDay}`)

/** The checks that hold both when leave is asked for and when it is approved. */
function askRefusal(
  ctx: Context,
  member: Colleague,
  person: Person,
  ask: LeaveAsk,
  priceOf: () => LeavePrice,
  more?: Partial<TimeAbilityContext>,
) {
  // The caller supplies the price because it differs: asking leaves sick days out, approving
  // counts the planned hours in full. It is worked out only when leaveSpanDays accepts the range,
  // so a range it turns down is never priced day by day. Whatever is in `more` comes last and wins
  // over the fields above; only asking passes it, so the window and the count of pending requests
  // don't bind an approval.
  const ability = timeAbility('requestLeave', member, asSubject(member, person.schedules[0]?.effectiveFrom), {
    isCompany: true,
    span: ask,
    hours: ask.span,
    approvedCover: approvedLeaveCover(approvedLeaveOf(ctx, person)),
    pricing: leaveSpanDays(ask.fromDay, ask.toDay) ? priceOf() : undefined,
    ...more,
  })
  return refusalOf(ability)
}

/** Priced, and not yet stored. */
export function newLeaveRequest(ctx: Context, person: Person, ask: LeaveAsk): LeaveRequest {
  // Leave that names no pot is stored with 'carried'.
  const { typeId, fromDay, toDay, pot = 'carried', nonce } = ask
  // Copies the two known fields, so anything else on the incoming span stays out of the store.
  // Without a span this stays undefined.
  const span = ask.span && { startMinute: ask.span.startMinute, endMinute: ask.span.endMinute }
  const asked = { typeId, fromDay, toDay, span, pot, nonce, note: noteOf(ask.note), days: [], minutes: 0 }
  const made = { id: newId(ctx, 'lr'), requestedBy: person.userId, createdAt: ctx.clock.now() }
  // The order of the spreads matters: the price replaces the empty days and the zero minutes in
  // `asked`. A pricing result without days leaves those in place.
  return { ...whoOf(person), ...made, ...asked, ...priceBesideSickness(ctx, person, ask), state: 'pending' }
}

/** Prices the request again and charges it. */
export function approveLeave(
  ctx: Context,
  request: LeaveRequest,
  decidedBy: string,
  decisionNote?: string,
): LeaveRequest {
  const person = personOf(ctx, request)
  // Fixes `deducts` on the request itself. deductsNow reads that field before it looks at the
  // leave type, so a later change of the type doesn't move leave that is already approved.
  const decision = { decidedBy, decidedAt: ctx.clock.now(), decisionNote, deducts: deductsNow(ctx, request) }
  // Charges sick days too, as they are given back below in a ledger line of their own.
  const approved: LeaveRequest = { ...request, ...priceFor(person, request), ...decision, state: 'approved' }
  // Has to come before the refund, which finds its requests among the stored approved leave. With
  // three days in one year priced at 480 minutes each and the middle one sick, this books 1440 as
  // 'taken', and the refund then books -480 as 'sickRefund'.
  settle(ctx, approved, 'taken')
  refundSickDays(ctx, person, approved)
  // This is the request as first charged. Days given back for sickness are on the stored copy
  // only.
  return approved
}

/**
 * An action returns the text of its refusal, or undefined when it went through.
 */
const ask: TimeAction<LeaveAsk> = (ctx, asker, asked) => {
  const person = personOf(ctx, asker)
  const own = leaveRequests.of(ctx, asker)
  // A nonce that is already on one of the asker's requests means the same ask came twice. It gets
  // the current list as its answer, and no second request is made.
  if (asked.nonce && own.some(({ nonce }) => nonce === asked.nonce)) return void asker.reply(ownLeaveFrame(ctx, person))
  const type = leaveTypes.find(ctx, asker, asked.typeId)
  // Only asking looks at this; `decide` has no such check for a request whose type was archived
  // while it waited.
  if (!type || type.archivedAt !== undefined) return NO_TYPE
  // The note is checked first, and a refusal there skips the pricing.
  const refusal =
    noteRefusal(asked.note) ??
    askRefusal(ctx, asker, person, asked, () => priceBesideSickness(ctx, person, asked), {
      window: leaveWindow(person.today, horizonOf(asker.community)),
      pendingCount: own.filter(({ state }) => state === 'pending').length,
    })
  if (refusal) return refusal

  // Made once for both paths below: the owner's goes straight to approval, anyone else's is stored
  // as pending.
  const request = newLeaveRequest(ctx, person, asked)
  // Nobody outranks the owner, so nobody could decide theirs.
  if (asker.isOwner) return void changePerson(ctx, asker, () => approveLeave(ctx, request, asker.userId))
  // A plain store, not settle: pending leave costs nothing in the ledger until it is approved.
  changePerson(ctx, asker, () => leaveRequests.set(ctx, request.id, request))
  notifyDeciders(ctx, request)
}

type OnRequest<Fields> = (
  ctx: Context,
  asker: Asker,
  found: { request: LeaveRequest; member: Colleague },
  asked: Fields,
) => string | undefined

/**
 * Looks up the request and the colleague it belongs to before the action runs. A request that
 * isn't found and one whose member isn't found get the same answer, so the reply doesn't tell them
 * apart.
 */
const onRequest =
  <Fields>(action: OnRequest<Fields>): TimeAction<Fields & { requestId: string }> =>
  (ctx, asker, asked) => {
    const request = leaveRequests.find(ctx, asker, asked.requestId)
    const member = request && colleagueOf(ctx, asker, request.userId)
    return request && member ? action(ctx, asker, { request, member }, asked) : NO_REQUEST
  }

/** The shared texts speak to whoever asks for leave: "You already have approved leave". */
const aboutThem = (refusal?: string): string | undefined => refusal?.replace(/^You\b/, 'They')

/**
 * Checks the right and the state of the request, then the note, and only for an approval the rules
 * of asking once more. Those may have changed their answer since, for instance because other leave
 * was approved for the same days. A decline takes nothing, so it skips them.
 */
const decide: OnRequest<Asked<'leave-request-decide'>> = (ctx, asker, { request, member }, { approve, note }) => {
  const [decision, person] = [approve ? 'approve' : 'decline', personOf(ctx, member)] as const
  const refusal =
    refusalOf(
      timeAbility('decideLeave', asker, asSubject(member), { isCompany: true, requestState: request.state, decision }),
    ) ??
    noteRefusal(note) ??
    (approve ? aboutThem(askRefusal(ctx, member, person, request, () => priceFor(person, request))) : undefined)
  if (refusal) return refusal

  const fields = { decidedBy: asker.userId, decidedAt: ctx.clock.now(), decisionNote: noteOf(note) }
  // Stored as it is only for a decline. An approval stores what approveLeave makes, with a fresh
  // price, and uses this copy just for the audit entry and the outcome notice.
  const decided: LeaveRequest = { ...request, ...fields, state: approve ? 'approved' : 'declined' }
  // The change belongs to the member whose leave it is, not to the one who decides.
  changePerson(ctx, member, () =>
    approve
      ? approveLeave(ctx, request, asker.userId, fields.decisionNote)
      : leaveRequests.set(ctx, request.id, decided),
  )
  audit(ctx, asker, 'leave.decide', personAsTarget(ctx, member.userId), `${decided.state} · ${daysOf(request)}`)
  notifyOutcome(ctx, decided)
}

/**
 * Leave that was never approved has no charge to undo, so the new state is stored without settle.
 */
function withdraw(ctx: Context, request: LeaveRequest) {
  const refusal = transitionRefusal(request.state, 'cancel')
  if (refusal) return refusal
  changePerson(ctx, request, () => leaveRequests.set(ctx, request.id, { ...request, state: 'cancelled' }))
  return undefined
}

function cancelApproved(ctx: Context, asker: Asker, request: LeaveRequest) {
  const person = personOf(ctx, asker)
  // When the transition rules name no refusal for this state, NOT_APPROVED is the answer, so
  // nothing but approved leave gets past this line.
  if (request.state !== 'approved') return transitionRefusal(request.state, 'cancel') ?? NOT_APPROVED
  if (person.schedules.length === 0) return TIME_REFUSALS.cancelLeaveNoSchedule
  const { state: requestState, requestedBy } = request
  const about = { isCompany: true, requestState, requestedBy, span: request, todayKey: person.today }
  // Any refusal here is reported as leave that has started. A cause that needs its own text must
  // be checked before this, as the missing schedule is.
  if (refusalOf(timeAbility('cancelApprovedLeave', asker, asSubject(asker), about)))
    return TIME_REFUSALS.cancelLeaveStarted

  const cancelled = { cancelledBy: asker.userId, cancelledAt: ctx.clock.now() }
  // settle prices any state but 'approved' at 0, so it books the opposite of what is still
  // charged: 960 minutes charged in a year become a line of -960.
  changePerson(ctx, asker, () => settle(ctx, { ...request, ...cancelled, state: 'cancelled' }, 'cancelled'))
  audit(ctx, asker, 'leave.cancel', personAsTarget(ctx, asker.userId), daysOf(request))
  const approver = colleagueOf(ctx, asker, request.decidedBy ?? '')
  // An owner is recorded as the decider of their own leave, so without the second test they would
  // be told of their own cancellation.
  if (approver && approver.userId !== asker.userId) notify(ctx, approver, { kind: 'cancelled', item: itemOf(request) })
  return undefined
}

/** A withdrawal that crosses an approval is refused: it must not cancel leave that its sender thought pending. */
const cancel: OnRequest<{ approved?: boolean }> = (ctx, asker, { request }, { approved }) => {
  // Someone else's request is answered as if it didn't exist, even for a colleague who may decide
  // it.
  if (request.userId !== asker.userId) return NO_REQUEST
  return approved ? cancelApproved(ctx, asker, request) : withdraw(ctx, request)
}

const reverse: OnRequest<{ note?: string }> = (ctx, asker, { request, member }, { note }) => {
  const refusal =
    refusalOf(timeAbility('undoLeave', asker, asSubject(member), { isCompany: true })) ?? noteRefusal(note)
  if (refusal) return refusal
  if (request.state !== 'approved') return NOT_APPROVED

  const fields = { decidedBy: asker.userId, decidedAt: ctx.clock.now(), decisionNote: noteOf(note) }
  // The decision fields of the approval are overwritten: from here on the request names who
  // reversed it, when and why.
  const reversed: LeaveRequest = { ...request, ...fields, state: 'reversed' }
  // Sickness already given back isn't returned twice: 1440 taken and 480 refunded leave 960
  // charged, so the line is -960.
  changePerson(ctx, member, () => settle(ctx, reversed, 'reversed'))
  audit(ctx, asker, 'leave.reverse', personAsTarget(ctx, member.userId), daysOf(request))
  notifyOutcome(ctx, reversed)
}

const sendList: TimeAction<Asked<'leave-request-list-req'>> = (ctx, asker, { scope }) => {
  // Any member may read their own list; the queue takes the right to approve.
  if (scope === 'pending' && !holdsAny(asker, PERM.APPROVE_LEAVE)) return REFUSALS.noRight
  asker.reply(scope === 'pending' ? leaveQueueFrame(ctx, asker) : ownLeaveFrame(ctx, personOf(ctx, asker)))
}

const sendAbsences: TimeAction<Asked<'team-absences-req'>> = (ctx, { communityId, reply }, { fromDay, toDay }) => {
  const refusal = rangeRefusal({ fromDay, toDay }, MAX_TEAM_ABSENCE_RANGE_DAYS)
  if (refusal) return refusal
  const members = membersOf(ctx, communityId).flatMap((member) => {
    const person = personOf(ctx, member)
    // Touching the asked range is enough. The span is then sent whole, with days outside the range
    // too.
    const asked = (span: AbsenceSpan) => isRecent(person, span) && rangesOverlap(span, { fromDay, toDay })
    const spans = absencesOf(ctx, person).filter(asked)
    // Members with no absence in the range are left out of the frame.
    return spans.length > 0 ? { userId: member.userId, spans } : []
  })
  reply({ type: 'team-absences', communityId, fromDay, toDay, members })
}

const span = optional(shaped<LeaveSpan>({ startMinute: number, endMinute: number }))
const note = optional(text)

/**
 * The first argument of inCompany is what the asker must hold: being a member for asking,
 * cancelling and reading, APPROVE_LEAVE to decide, MANAGE_LEAVE to reverse. Deciding and reversing
 * then also weigh the asker against the member concerned, through timeAbility.
 */
export const leave: Domain = {
  features: { leaveSpans: true, leaveCancel: true, teamAbsences: true },
  frames: [
    on('leave-request-list-req', { ...IN_COMMUNITY, scope: oneOf('mine', 'pending') }, inCompany('member', sendList)),
    on('team-absences-req', DAYS, inCompany('member', sendAbsences)),
    on(
      'leave-request',
      {
        ...IN_COMMUNITY,
        typeId: id,
        fromDay: id,
        toDay: id,
        note,
        span,
        pot: optional(oneOf('carried', 'year')),
        nonce: optional(id),
      },
      inCompany('member', ask),
    ),
    on(
      'leave-request-decide',
      { ...ON_REQUEST, approve: flag, note },
      inCompany(PERM.APPROVE_LEAVE, onRequest(decide)),
    ),
    on('leave-request-cancel', { ...ON_REQUEST, approved: optional(flag) }, inCompany('member', onRequest(cancel))),
    on('leave-request-reverse', { ...ON_REQUEST, note }, inCompany(PERM.MANAGE_LEAVE, onRequest(reverse))),
  ],
}
