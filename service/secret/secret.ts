// Secret chats. The service keeps signed device lists and sealed records, and holds no key that opens any of them.
// Every frame is answered inside its own transaction, so answers keep the order of asking, across all types.
import type { ListingDomain } from '../chat/conversations.ts'
import { RELAY_FRAMES } from './approval/relay.ts'
import { TICKET_FRAMES } from './approval/tickets.ts'
import { stopWaiting } from './approval/waiting.ts'
import { CLAIM_FRAMES } from './claims.ts'
import { BUNDLE_FRAMES } from './keys/bundles.ts'
import { RECOVERY_FRAMES } from './keys/recovery.ts'
import { SEAL_FRAMES } from './keys/seals.ts'
import { BACKFILL_FRAMES } from './messages/backfill.ts'
import { READING_FRAMES } from './messages/reading.ts'
import { SENDING_FRAMES } from './messages/sending.ts'
import { secretThreadsOf } from './messages/threads.ts'
import { PAGE_FRAMES } from './rosters/pages.ts'
import { landDueResets, RESET_ROUTES } from './rosters/resets.ts'
import { WRITE_FRAMES } from './rosters/writes.ts'
import { STATUS_FRAMES } from './status.ts'

export const secretChats: ListingDomain = {
  features: { secretChats: true, secretV2: true, secretText: true },
  frames: [
    ...CLAIM_FRAMES,
    ...STATUS_FRAMES,
    ...PAGE_FRAMES,
    ...WRITE_FRAMES,
    ...SEAL_FRAMES,
    ...BUNDLE_FRAMES,
    ...RECOVERY_FRAMES,
    ...RELAY_FRAMES,
    ...TICKET_FRAMES,
    ...SENDING_FRAMES,
    ...READING_FRAMES,
    ...BACKFILL_FRAMES,
  ],
  routes: RESET_ROUTES,
  secretThreadsOf,
  greet: landDueResets,
  farewell: stopWaiting,
}
