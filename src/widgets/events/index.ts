import type { ActiveEventCall } from '../../domains/calendar/index.ts'
import { laterScreen } from '../../ground/state/later.ts'

/** Stands above a channel's messages. It reads the community's events itself, and draws nothing without one to show. */
export const UpcomingEventStrip = laterScreen<{ communityId: string; activeEventCall?: ActiveEventCall | null }>()
