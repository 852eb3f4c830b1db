import type { UserRecord } from '../../shared/frames/index.ts'
import { laterScreen } from '../state/later.ts'

/** The event whose call the person is in. */
export interface ActiveEventCall {
  communityId: string
  eventId: string
}

export const MyCalendarPage = laterScreen<{ self: UserRecord; activeEventCall?: ActiveEventCall | null }>()
