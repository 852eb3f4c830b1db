import Clock from 'lucide-react/icons/clock'
import TreePalm from 'lucide-react/icons/tree-palm'
import { isolate } from '../../../../shared/bidi.ts'
import type { CommunityRecord, HoursChangeRequestRecord, LeaveRequestRecord } from '../../../../shared/frames/index.ts'
import { cancelAbility, type TimeAction, timeAbility } from '../../../../shared/time/abilities.ts'
import { parseRequestState } from '../../../../shared/time/requests.ts'
import { useInFlight } from '../../../domains/communities/index.ts'
import {
  describeLeaveRequest,
  describeScheduleRequest,
  HOURS_WITHDRAW_CONFIRM,
  hoursRequestTitle,
  hoursRequestWhen,
  type LeaveAct,
  leaveApproverName,
  leaveConfirmText,
  leaveRequestTitle,
  leaveRequestWhen,
  leaveShowsUndo,
  type MyTime,
  type StatusContext,
  useTimeApi,
} from '../../../domains/time/index.ts'
import { RequestRow, type RowAct } from './RequestRow.tsx'

interface RowProps<Request> {
  community: CommunityRecord
  t: MyTime
  request: Request
}

const statusContext = ({ ownerId }: CommunityRecord, { actor, nameOf, managerId }: MyTime): StatusContext => ({
  viewerId: actor.userId,
  ownerId,
  managerId,
  nameOf,
  now: Date.now(),
})

const ownAbility = (action: TimeAction, t: MyTime, { state, requestedBy }: { state: string; requestedBy: string }) =>
  timeAbility(action, t.actor, t.self, { isCompany: t.isCompany, requestState: parseRequestState(state), requestedBy })

export function MyTimeRequestRow({ community, t, request }: RowProps<LeaveRequestRecord>) {
  const cancelLeave = useTimeApi((api) => api.cancelLeaveRequest)
  const reverseLeave = useTimeApi((api) => api.reverseLeaveRequest)
  const cancelling = useInFlight('leave-request-cancel', request.id)
  const reversing = useInFlight('leave-request-reverse', request.id)
  const [withdraw, undo] = [ownAbility('cancelRequest', t, request), ownAbility('undoLeave', t, request)]
  const cancel = cancelAbility(t, request)
  const deducts = t.typeDeducts(request.typeId)

  const actOf = (act: LeaveAct, reason?: string): RowAct => ({
    act,
    reason,
    question: leaveConfirmText(act, request, deducts, leaveApproverName(request, t.actor.userId, t.nameOf)),
    tracker: act === 'undo' ? reversing : cancelling,
    send: () =>
      act === 'undo' ? reverseLeave(community.id, request.id) : cancelLeave(community.id, request.id, act === 'cancel'),
  })
  const acts = [
    withdraw.state !== 'hidden' && actOf('withdraw', withdraw.reason),
    cancel.state === 'enabled' && actOf('cancel'),
    leaveShowsUndo(undo, cancel) && actOf('undo', undo.reason),
  ]
  return (
    <RequestRow
      icon={TreePalm}
      kind="leave"
      request={request}
      title={leaveRequestTitle(isolate(t.typeName(request.typeId)), request)}
      when={leaveRequestWhen(request, t.todayKey)}
      status={describeLeaveRequest(request, { ...statusContext(community, t), deducts })}
      remark={undo.state === 'enabled' ? undefined : cancel.reason}
      acts={acts.flatMap((act) => act || [])}
      trackers={[cancelling, reversing]}
    />
  )
}

export function MyHoursRequestRow({ community, t, request }: RowProps<HoursChangeRequestRecord>) {
  const cancelRequest = useTimeApi((api) => api.cancelScheduleRequest)
  const tracker = useInFlight('schedule-request-cancel', request.id)
  const send = () => cancelRequest(community.id, request.id)
  const mayWithdraw = ownAbility('cancelRequest', t, request).state === 'enabled'
  return (
    <RequestRow
      icon={Clock}
      kind="hours"
      request={request}
      title={hoursRequestTitle(request)}
      when={hoursRequestWhen(request, t.todayKey)}
      status={describeScheduleRequest(request, statusContext(community, t))}
      acts={mayWithdraw ? [{ act: 'withdraw', question: HOURS_WITHDRAW_CONFIRM, tracker, send }] : []}
      trackers={[tracker]}
    />
  )
}
