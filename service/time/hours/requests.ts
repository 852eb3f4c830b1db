// Asking to move hours, and deciding that.
import { PERM } from '../../../shared/permissions.ts'
import { sameWorkingTime } from '../../../shared/time/hours/blocks.ts'
import { hoursDecideSummary } from '../../../shared/time/hours/changes.ts'
import { transitionRefusal } from '../../../shared/time/requests.ts'
import { holdsAny } from '../../communities/access.ts'
import type { Asked } from '../../communities/actors.ts'
import { audit, personAsTarget } from '../../communities/audit.ts'
import { IN_COMMUNITY } from '../../communities/checks.ts'
import { REFUSALS } from '../../communities/refusals.ts'
import { flag, oneOf, optional, text } from '../../core/check.ts'
import { type Context, newId } from '../../core/context.ts'
import { type Domain, on } from '../../core/domain.ts'
import { changePerson } from '../changes.ts'
import { NO_REQUEST, noteOf, noteRefusal, ON_REQUEST } from '../checks.ts'
import { notifyDeciders, notifyOutcome } from '../deciders.ts'
import { inCompany } from '../guard.ts'
import { type Person, personOf, plannedHours, standardHours } from '../person.ts'
import { type HoursRequest, hoursRequests } from '../records.ts'
import { colleagueOf, mayDecide, type TimeAction } from '../rights.ts'
import { whoOf } from '../tables.ts'
import { dayWrites, planOwnChange, storeDay, timeOffRefusal } from './day-writes.ts'
import { hoursQueueFrame, ownHoursRequestsFrame } from './views.ts'

/**
 * Takes a member's wish for other working hours from the asking to the decision. `ask` plans the
 * days and files a pending request, `decide` turns it into approved or declined, and `withdraw`
 * into cancelled. They save through `store`, which writes the days too once a request is approved.
 * A handler refuses by returning a string, before anything is stored. The exported domain ties the
 * frames to the handlers, behind checks of shape and membership.
 */
const { APPROVE_SCHEDULE } = PERM
const MAX_PENDING_PER_MEMBER = 10

/**
 * Runs inside `changePerson`, so that the request and the days it moves belong to one change of
 * the person. A pending, declined or cancelled request stops after its own record and touches no
 * day.
 */
function store(ctx: Context, person: Person, request: HoursRequest) {
  changePerson(ctx, person, () => {
    hoursRequests.set(ctx, request.id, request)
    if (request.state !== 'approved') return
    for (const change of request.changes) {
      // The contract may have changed since: the day gets the hours that were asked for.
      const revert = change.revert && sameWorkingTime(change.to, standardHours(person, change.dayKey) ?? [])
      storeDay(ctx, person, { ...change, revert }, 'request', request.decidedBy ?? person.userId)
    }
  })
}

const ask: TimeAction<Asked<'schedule-change-request'>> = (ctx, asker, { changes: writes, note }) => {
  const person = personOf(ctx, asker)
  const plan = noteRefusal(note) ?? planOwnChange(ctx, asker, person, writes)
  if (typeof plan === 'string') return plan
  const { changes } = plan
  if (changes.length === 0) return 'Those days already have these hours.'
  const pending = hoursRequests.of(ctx, asker).filter(({ state }) => state === 'pending')
  // The same request sent twice is answered with the list and isn't stored again. This comes
  // before the limit, so a repeat of the tenth open request isn't refused as one too many. The
  // comparison is by text, so the order of `changes` counts.
  if (pending.some((request) => JSON.stringify(request.changes) === JSON.stringify(changes)))
    return void asker.reply(ownHoursRequestsFrame(ctx, asker))
  if (pending.length >= MAX_PENDING_PER_MEMBER)
    return 'You already have the maximum number of open hours requests. Wait for one to be decided, or withdraw one.'

  const [{ userId }, createdAt] = [asker, ctx.clock.now()]
  const request = { ...whoOf(asker), id: newId(ctx, 'hr'), requestedBy: userId, createdAt, changes, note: noteOf(note) }
  // Nobody outranks the owner, so nobody could decide theirs.
  if (asker.isOwner)
    return void store(ctx, person, { ...request, state: 'approved', decidedBy: userId, decidedAt: createdAt })
  store(ctx, person, { ...request, state: 'pending' })
  notifyDeciders(ctx, { ...request, state: 'pending' })
}

/**
 * Each day must still be planned as it was in `from`. If a request moves 9 to 17 to 10 to 18, and
 * the day has since become 8 to 12, approval is refused. A day without planned hours compares as
 * empty. The refusal about time off wins when both apply.
 */
function approvalRefusal(ctx: Context, person: Person, { changes }: HoursRequest) {
  const moved = changes.find(({ dayKey, from }) => !sameWorkingTime(from, plannedHours(person, dayKey) ?? []))
  return (
    // By the member's own days, as it was asked for: others are shown leave where a return is only expected.
    timeOffRefusal(ctx, person.userId, person, changes) ??
    (moved &&
      `The hours of ${moved.dayKey} have changed since this was asked for. Decline it, so that it can be asked for anew.`)
  )
}

const decide: TimeAction<Asked<'schedule-change-decide'>> = (ctx, asker, { requestId, approve, note }) => {
  const request = hoursRequests.find(ctx, asker, requestId)
  const member = request && colleagueOf(ctx, asker, request.userId)
  if (!request || !member) return NO_REQUEST
  if (!mayDecide(asker, member, APPROVE_SCHEDULE))
    return 'You cannot decide the hours of someone with an equal or higher role.'
  const person = personOf(ctx, member)
  // The first refusal ends the chain. Declining skips the check against the planned hours, which
  // leaves a way out for a request whose days have moved since.
  const refusal =
    transitionRefusal(request.state, approve ? 'approve' : 'decline') ??
    noteRefusal(note) ??
    (approve ? approvalRefusal(ctx, person, request) : undefined)
  if (refusal) return refusal

  const fields = { decidedBy: asker.userId, decidedAt: ctx.clock.now(), decisionNote: noteOf(note) }
  const decided: HoursRequest = { ...request, ...fields, state: approve ? 'approved' : 'declined' }
  store(ctx, person, decided)
  audit(
    ctx,
    asker,
    'schedule.decide',
    personAsTarget(ctx, member.userId),
    `${decided.state} · ${hoursDecideSummary(request)}`,
  )
  notifyOutcome(ctx, decided)
}

const withdraw: TimeAction<{ requestId: string }> = (ctx, asker, { requestId }) => {
  const request = hoursRequests.find(ctx, asker, requestId)
  // For a missing request the left side is undefined, which equals no user id, so it gets the same
  // answer as someone else's request.
  if (request?.userId !== asker.userId) return NO_REQUEST
  const refusal = transitionRefusal(request.state, 'cancel')
  if (refusal) return refusal
  store(ctx, personOf(ctx, asker), { ...request, state: 'cancelled' })
}

const sendList: TimeAction<Asked<'schedule-request-list-req'>> = (ctx, asker, { scope }) => {
  // The frame is open to members for their own list, so the right to see the queue has to be
  // checked here.
  if (scope === 'pending' && !holdsAny(asker, APPROVE_SCHEDULE)) return REFUSALS.noRight
  asker.reply((scope === 'pending' ? hoursQueueFrame : ownHoursRequestsFrame)(ctx, asker))
}

const note = optional(text)

export const hoursChanges: Domain = {
  frames: [
    on(
      'schedule-request-list-req',
      { ...IN_COMMUNITY, scope: oneOf('mine', 'pending') },
      inCompany('member', sendList),
    ),
    on('schedule-change-request', { ...IN_COMMUNITY, changes: dayWrites, note }, inCompany('member', ask)),
    on('schedule-change-decide', { ...ON_REQUEST, approve: flag, note }, inCompany(APPROVE_SCHEDULE, decide)),
    on('schedule-request-cancel', ON_REQUEST, inCompany('member', withdraw)),
  ],
}
