import type { ChannelRecord, CommunityRecord, UserRecord } from '../../../shared/frames/index.ts'
import type { ActiveEventCall } from '../../domains/calendar/index.ts'
import type { CallSession } from '../../domains/calls/index.ts'

interface CommunityCall extends Pick<CallSession, 'joinVoiceChannel'> {
  voiceChannel: { communityId: string; channelId: string } | null
  activeEventCall: ActiveEventCall | null
}

/** What the root gives both the sidebar and the main area of the open community. */
export interface CommunityScreenProps {
  community: CommunityRecord
  channel: ChannelRecord | null
  calendarOpen: boolean
  self: UserRecord
  call: CommunityCall | null
}
