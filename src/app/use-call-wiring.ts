import { useEffect, useLayoutEffect } from 'react'
import type { CallLinkAction } from '../../bridge/records.ts'
import type { CallChat, CallSession } from '../domains/calls/index.ts'
import { useStable } from '../ground/state/latest.ts'
import { useConfirm } from '../ground/ui/feedback/index.ts'
import type { Gateway } from './use-gateway.ts'

const LEAVE_CALL = {
  title: 'Leave call?',
  body: "You'll disconnect from everyone here. They can keep talking without you.",
  confirmLabel: 'Leave',
}

export type CallWiringSession = Pick<
  CallSession,
  'participants' | 'voiceChannel' | 'leave' | 'acceptCall' | 'declineIncoming'
>
export type CallWiringGateway = Pick<Gateway, 'incomingCall' | 'communities' | 'requestHistory' | 'requestGroupHistory'>

/** Where a call meets the other domains. Gives the way to leave that asks first while others are there. */
export function useCallWiring(
  session: CallWiringSession | null,
  callChat: CallChat | null,
  gateway: CallWiringGateway,
) {
  const confirm = useConfirm()
  const { requestHistory, requestGroupHistory } = gateway

  useEffect(() => {
    if (callChat?.kind === 'dm') requestHistory(callChat.userId)
    if (callChat?.kind === 'group') requestGroupHistory(callChat.groupId)
  }, [callChat, requestHistory, requestGroupHistory])

  const voice = session?.voiceChannel
  const channelGone =
    voice && !gateway.communities[voice.communityId]?.channels.some(({ id }) => id === voice.channelId)
  const leave = session?.leave
  useEffect(() => {
    if (channelGone) leave?.()
  }, [channelGone, leave])

  // Anyone can make a link: it counts only for the call that is ringing now.
  const answer = useStable(({ action, roomId, fromUserId }: CallLinkAction) => {
    const ringing = gateway.incomingCall
    if (!ringing || ringing.roomId !== roomId || ringing.from.userId !== fromUserId) return
    if (action === 'decline') session?.declineIncoming()
    if (action === 'accept' || action === 'accept-video') session?.acceptCall(action === 'accept-video')
  })
  useLayoutEffect(() => window.palvorin?.notifications.onCallAction(answer), [answer])

  return useStable(async () => {
    if (session && (session.participants.size === 0 || (await confirm(LEAVE_CALL)))) session.leave()
  })
}
