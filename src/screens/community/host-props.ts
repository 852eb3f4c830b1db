import type { ChannelRecord, CommunityRecord, UserRecord } from '../../../shared/frames/index.ts'
import type { CallSession } from '../../domains/calls/index.ts'

/** What the root gives both the sidebar and the main area of the open community. */
export interface CommunityScreenProps {
  community: CommunityRecord
  channel: ChannelRecord | null
  calendarOpen: boolean
  self: UserRecord
  call: CallSession | null
}
