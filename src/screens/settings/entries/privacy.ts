/*
 * Lists the two sharing entries, whose hints are set on the rows themselves and so take the place
 * of the lookup by id.
 */
import { section } from './entry.ts'
import { LAST_SEEN_HINT, LAST_SEEN_LABEL, READ_RECEIPTS_HINT, READ_RECEIPTS_LABEL } from './hints.ts'

export const SHARING_ENTRIES = section('privacy', 'Sharing', [
  {
    id: 'privacy.readReceipts',
    label: READ_RECEIPTS_LABEL,
    hint: READ_RECEIPTS_HINT,
    keywords: ['seen', 'delivered', 'receipt', 'read', 'blue tick'],
  },
  {
    id: 'privacy.lastSeen',
    label: LAST_SEEN_LABEL,
    hint: LAST_SEEN_HINT,
    keywords: ['last online', 'presence', 'activity', 'offline', 'hide'],
  },
])
