// Ended sick reports are deleted after some years. What they gave back of someone's leave stays given back.
import { isSickReportOpen, sickRetainYearsOf } from '../../../shared/time/sick.ts'
import type { Community } from '../../communities/records.ts'
import type { Context } from '../../core/context.ts'
import { changePerson } from '../changes.ts'
import { companyToday } from '../company.ts'
import { sickReports } from '../records.ts'

/** While a shortening waits, the longer time still holds. */
export const yearsKept = (ctx: Context, { sickRetainGrace: grace, sickRetainYears }: Community): number =>
  grace && ctx.clock.now() < grace.untilTs ? grace.years : sickRetainYearsOf(sickRetainYears)

/** Nothing of a person is deleted while they are off sick again. */
export function forgetOldReports(ctx: Context, community: Community): void {
  const today = companyToday(ctx, community)
  const keptFrom = `${Number(today.slice(0, 4)) - yearsKept(ctx, community)}${today.slice(4)}`
  for (const report of sickReports.inCompany(ctx, { communityId: community.id })) {
    if (!report.recoveredDay || report.recoveredDay >= keptFrom) continue
    if (!sickReports.of(ctx, report).some(isSickReportOpen))
      changePerson(ctx, report, () => sickReports.delete(ctx, report.id), { isCleaning: true })
  }
}
