import { useEffect, useLayoutEffect, useMemo } from 'react'
import type { CallLinkAction } from '../../bridge/records.ts'
import {
  type CallChat,
  type CallEngine,
  type CallSession,
  controlLabels,
  type PeopleSource,
} from '../domains/calls/index.ts'
import { useStable } from '../ground/state/latest.ts'
import { derived, type Source, useSelected } from '../ground/state/source.ts'
import { useConfirm } from '../ground/ui/feedback/index.ts'
import type { GatewayDomains } from './contexts.tsx'

const LEAVE_CALL = {
  title: 'Leave call?',
  body: "You'll disconnect from everyone here. They can keep talking without you.",
  confirmLabel: 'Leave',
}

type CallWiringSession = Pick<CallSession, 'state' | 'leave' | 'acceptCall' | 'declineIncoming'>

/** Connects the call to the other domains. Returns a `leave` that asks first while others are in the call. */
export function useCallWiring(
  session: CallWiringSession,
  callChat: CallChat | null,
  { calls, dms, groups }: GatewayDomains,
) {
  const confirm = useConfirm()

  useEffect(() => {
    if (callChat?.kind === 'dm') dms.get().requestHistory(callChat.userId)
    if (callChat?.kind === 'group') groups.get().requestGroupHistory(callChat.groupId)
  }, [callChat, dms, groups])

  // Anyone can make a link: it counts only for the call that is ringing now.
  const answer = useStable(({ action, roomId, fromUserId }: CallLinkAction) => {
    const ringing = calls.get().incomingCall
    if (!ringing || ringing.roomId !== roomId || ringing.from.userId !== fromUserId) return
    if (action === 'decline') session.declineIncoming()
    if (action === 'accept' || action === 'accept-video') session.acceptCall(action === 'accept-video')
  })
  useLayoutEffect(() => window.palvorin?.notifications.onCallAction(answer), [answer])

  return useStable(async () => {
    const { clientId } = session.state.get()
    if (session.state.get().peerCount > 0 && !(await confirm(LEAVE_CALL))) return
    // Another call may have begun while the question was open.
    if (session.state.get().clientId === clientId) session.leave()
  })
}

/** The names of those who ask for, have or give control. */
export function useControlLabels({ control, room }: CallEngine, people: Source<PeopleSource>) {
  const labels = useMemo(
    () =>
      derived([control.state, room.state, people], () =>
        controlLabels(control.state.get(), room.state.get().participants, people.get()),
      ),
    [control, room, people],
  )
  return useSelected(labels, (names) => names)
}
