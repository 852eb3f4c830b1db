import type { ScheduleRecord } from '../../../shared/frames/index.ts'
import { memberOf } from '../../communities/records.ts'
import type { Context } from '../../core/context.ts'
import { contracts } from '../records.ts'
import type { OfCompany } from '../tables.ts'

type Link = keyof Pick<ScheduleRecord, 'holidayCalendarId' | 'workingRulesId'>

/** Whether a contract follows that calendar or rule set, by name or as the default. Those who have left don't count. */
export const isFollowed = (
  ctx: Context,
  company: OfCompany,
  link: Link,
  id: string,
  defaultId: string | null,
): boolean =>
  contracts
    .inCompany(ctx, company)
    .some((contract) => (contract[link] ?? defaultId) === id && memberOf(ctx, company.communityId, contract.userId))
