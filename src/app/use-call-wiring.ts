import { useEffect, useLayoutEffect } from 'react'
import type { CallLinkAction } from '../../bridge/records.ts'
import type { CallChat, CallSession } from '../domains/calls/index.ts'
import { useStable } from '../ground/state/latest.ts'
import { useSelected } from '../ground/state/source.ts'
import { useConfirm } from '../ground/ui/feedback/index.ts'
import type { GatewayDomains } from './contexts.tsx'

const LEAVE_CALL = {
  title: 'Leave call?',
  body: "You'll disconnect from everyone here. They can keep talking without you.",
  confirmLabel: 'Leave',
}

export type CallWiringSession = Pick<
  CallSession,
  'participants' | 'voiceChannel' | 'leave' | 'acceptCall' | 'declineIncoming'
>

/** Connects the call to the other domains. Returns a `leave` that asks first while others are in the call. */
export function useCallWiring(
  session: CallWiringSession | null,
  callChat: CallChat | null,
  { calls, dms, groups, communities }: GatewayDomains,
) {
  const confirm = useConfirm()

  useEffect(() => {
    if (callChat?.kind === 'dm') dms.get().requestHistory(callChat.userId)
    if (callChat?.kind === 'group') groups.get().requestGroupHistory(callChat.groupId)
  }, [callChat, dms, groups])

  const voice = session?.voiceChannel
  const channelGone = useSelected(
    communities,
    (api) => voice && !api.communities[voice.communityId]?.channels.some(({ id }) => id === voice.channelId),
  )
  const leave = session?.leave
  useEffect(() => {
    if (channelGone) leave?.()
  }, [channelGone, leave])

  // Anyone can make a link: it counts only for the call that is ringing now.
  const answer = useStable(({ action, roomId, fromUserId }: CallLinkAction) => {
    const ringing = calls.get().incomingCall
    if (!ringing || ringing.roomId !== roomId || ringing.from.userId !== fromUserId) return
    if (action === 'decline') session?.declineIncoming()
    if (action === 'accept' || action === 'accept-video') session?.acceptCall(action === 'accept-video')
  })
  useLayoutEffect(() => window.palvorin?.notifications.onCallAction(answer), [answer])

  return useStable(async () => {
    if (session && (session.participants.size === 0 || (await confirm(LEAVE_CALL)))) session.leave()
  })
}
