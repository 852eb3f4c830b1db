/*
 * Declares the props of the community calendar's screen through `laterScreen`, importing nothing
 * of the page but types.
 */
import type { CommunityRecord, UserRecord } from '../../../shared/frames/index.ts'
import type { ActiveEventCall } from '../../domains/calendar/index.ts'
import { laterScreen } from '../../ground/state/later.ts'

export const CalendarPage = laterScreen<{
  community: CommunityRecord
  self: UserRecord
  activeEventCall?: ActiveEventCall | null
}>()
