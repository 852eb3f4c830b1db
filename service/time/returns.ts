// Clients forget the time of a member who leaves, and don't ask for it again when that person comes back.
import type { Context } from '../core/context.ts'
import { announceAbsences, changePeople } from './changes.ts'
import { announcePlaces } from './places/marks.ts'
import type { OfCompany } from './tables.ts'

/** Runs `join`, which makes these people members, and tells their colleagues what they bring along. */
export function joinWithTime(ctx: Context, company: OfCompany, userIds: readonly string[], join: () => void): void {
  changePeople(ctx, company, [], join)
  for (const userId of userIds) {
    announceAbsences(ctx, { ...company, userId })
    announcePlaces(ctx, { ...company, userId })
  }
}
