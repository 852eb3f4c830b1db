import type { UserRecord } from '../../../shared/frames/index.ts'
import type { CallSession } from '../../domains/calls/index.ts'
import type { ChannelRecord, CommunityRecord } from '../../domains/communities/index.ts'
import { laterScreen } from '../../ground/state/later.ts'

interface CommunityScreenProps {
  community: CommunityRecord
  channel: ChannelRecord | null
  calendarOpen: boolean
  self: UserRecord
  call: CallSession | null
}

export const CommunitySidebarHost = laterScreen<
  CommunityScreenProps & {
    onOpenCalendar(communityId: string): void
    onSelectChannel(communityId: string, channelId: string): void
    onReturnToCall(): void
    onLeaveCall(): void
    /** The community was just created here: its invite dialog opens once. */
    popInvites: boolean
    onInvitesPopped(): void
    onLeftCommunity(): void
  }
>()

export const CommunityMainHost = laterScreen<CommunityScreenProps>()
