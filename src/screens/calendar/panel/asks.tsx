// The pages on which an approver decides.
import type { LeaveRequestRecord } from '../../../../shared/frames/index.ts'
import { HIDDEN, timeAbility } from '../../../../shared/time/abilities.ts'
import { parseRequestState } from '../../../../shared/time/requests.ts'
import { inboxAgeLine, type TimeInboxItem, useTimeActor, useTimeApi } from '../../../domains/time/index.ts'
import { approverOutLines, CalendarInbox, HoursRequestRow, LeaveDecideRow } from '../../time/index.ts'
import { askPage } from '../page/use-hand-off.ts'
import type { PanelContext } from './page-context.ts'

/**
 * Pressing an ask opens its page through ctx.open, so Back returns to the inbox.
 */
export function Inbox({ ctx }: { ctx: PanelContext }) {
  const { data } = ctx
  return (
    <CalendarInbox
      todayKey={ctx.paging.todayKey}
      waiting={data.inbox}
      waitingState={data.inboxState}
      onRetryWaiting={data.retryInbox}
      nameOf={data.nameOf}
      typeName={data.t.typeName}
      onOpenAsk={(item) => ctx.open(askPage(item))}
      offSick={ctx.sick.listed}
      {...ctx.sickAcks}
    />
  )
}

/**
 * Takes only inbox items of the hours kind, which hoursAskPage has checked before it renders this.
 */
export function HoursAsk({ ctx, item }: { ctx: PanelContext; item: Extract<TimeInboxItem, { kind: 'hours' }> }) {
  const decide = useTimeApi((api) => api.decideScheduleRequest)
  return (
    <HoursRequestRow
      showSubject
      request={item.hours}
      labelFor={ctx.labelFor}
      nameOf={ctx.data.nameOf}
      ageLine={inboxAgeLine(item)}
      onDecide={(requestId, approve, note) => {
        // The outcomes hear of the decision before it is sent, so they know of it before any
        // answer can arrive.
        ctx.outcomes.onDecide(requestId, approve)
        decide(ctx.community.id, requestId, approve, note)
      }}
    />
  )
}

/**
 * Reached from an ask's bar, so the request itself is at hand, while its inbox entry has to be
 * looked up and may be missing.
 */
export function LeaveAsk({ ctx, request }: { ctx: PanelContext; request: LeaveRequestRecord }) {
  const { community, isCompany, roster, data, labelFor } = ctx
  const { out, nameOf } = data
  const send = useTimeApi((api) => api.decideLeaveRequest)
  const { actor, subjectOf } = useTimeActor(community, ctx.self.id)
  // Undefined while there is no roster, or when the asker is not on it. The ability to decide is
  // then HIDDEN, because it cannot be judged without a subject.
  const asker = roster?.[request.userId]
  // The request's state is one of the facts, so the ability depends on where the request stands as
  // well as on who looks at it.
  const facts = { isCompany, requestState: parseRequestState(request.state) }
  // Without an inbox entry the row gets neither an age line nor a clock, and the rest of the page
  // still works.
  const waiting = data.inbox.find(({ id }) => id === request.id)
  // Tells approverOutLines whether the absences are known for the whole span from the first to the
  // last day asked for, so that it can tell an empty list from an unread one.
  const covered = data.outCovers(request.fromDay, request.toDay)
  return (
    <>
      <LeaveDecideRow
        request={request}
        todayKey={ctx.paging.todayKey}
        typeName={data.t.typeName}
        rosterName={nameOf}
        decide={asker ? timeAbility('decideLeave', actor, subjectOf(asker), facts) : HIDDEN}
        onDecide={(requestId, approve, note) => {
          // As in HoursAsk, the outcomes are told before the decision is sent.
          ctx.outcomes.onDecide(requestId, approve)
          send(community.id, requestId, approve, note)
        }}
        ageLine={waiting && inboxAgeLine(waiting)}
        clock={waiting?.clock}
      />
      {approverOutLines({ request, out, covered, nameOf, roster, labelFor }).map((line) => (
        <p key={line} className="field-note">
          {line}
        </p>
      ))}
    </>
  )
}
