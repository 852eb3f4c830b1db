/*
 * Declares through `laterScreen` the calendar that takes a user but no community.
 */
import type { UserRecord } from '../../../shared/frames/index.ts'
import type { ActiveEventCall } from '../../domains/calendar/index.ts'
import { laterScreen } from '../../ground/state/later.ts'

export const MyCalendarPage = laterScreen<{ self: UserRecord; activeEventCall?: ActiveEventCall | null }>()
