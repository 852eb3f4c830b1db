import { COMPANY_ENTRIES } from './company.ts'
import { MEMBERSHIP_ENTRIES } from './membership.ts'
import { OVERVIEW_ENTRIES } from './overview.ts'
import { ROLE_ENTRIES } from './roles.ts'

export { canReachEntry } from './entry.ts'

/** Hits of equal score keep this order. */
export const COMMUNITY_SETTINGS_INDEX = [
  ...OVERVIEW_ENTRIES,
  ...MEMBERSHIP_ENTRIES,
  ...ROLE_ENTRIES,
  ...COMPANY_ENTRIES,
]
