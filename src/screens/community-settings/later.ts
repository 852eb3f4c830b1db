// The settings page and a channel's settings. Not built yet.
import type { ChannelRecord, CommunityRecord } from '../../../shared/frames/index.ts'
import { laterScreen } from '../../ground/state/later.ts'

/** No menu leads to a tab that the page doesn't have. */
export const hasSettingsTab = (_tab: string): boolean => false

export const CommunitySettingsPage = laterScreen<{
  community: CommunityRecord
  selfId: string
  inviteBase: string
  initialTab: string
  initialJump?: string
  onClose(): void
  onOpenCalendar(): void
  onDeleted(): void
}>()

export const ChannelSettings = laterScreen<{
  community: CommunityRecord
  channel: ChannelRecord
  onClose(): void
  onDeleted(): void
}>()
