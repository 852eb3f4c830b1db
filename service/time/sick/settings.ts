// Sick allowances, and how long ended reports are kept.
import { DAY_MS } from '../../../shared/days.ts'
import { PERM } from '../../../shared/permissions.ts'
import { plural } from '../../../shared/text.ts'
import { isLeaveYear } from '../../../shared/time/leave/window.ts'
import { MAX_LEAVE_ENTITLEMENT_MINUTES } from '../../../shared/time/limits.ts'
import { formatMinutes } from '../../../shared/time/minutes.ts'
import { isWholeBetween } from '../../../shared/time/numbers.ts'
import { TIME_REFUSALS } from '../../../shared/time/refusals.ts'
import { isSickRetainYears, SICK_RETAIN_SHORTEN_GRACE_DAYS } from '../../../shared/time/sick.ts'
import { holdsAny, presentIn } from '../../communities/access.ts'
import { audit, personAsTarget } from '../../communities/audit.ts'
import { IN_COMMUNITY, ON_MEMBER } from '../../communities/checks.ts'
import { REFUSALS } from '../../communities/refusals.ts'
import { orNull } from '../../core/check.ts'
import { type Domain, on } from '../../core/domain.ts'
import { sendTo } from '../../core/peers.ts'
import { changePeople, changePerson } from '../changes.ts'
import { number } from '../checks.ts'
import { setPolicy } from '../company.ts'
import { inCompany } from '../guard.ts'
import { setupListFrame } from '../leave/views.ts'
import { settingsOf, sickAllowances, updateSettings } from '../records.ts'
import { colleagueFrom, type TimeAction, writingMember } from '../rights.ts'
import { keyOf, whoOf } from '../tables.ts'
import { yearsKept } from './retention.ts'

const { MANAGE_LEAVE } = PERM

interface Allowance {
  leaveYear: string
  minutes: number | null
}

const isSound = ({ minutes }: Allowance) => isWholeBetween(minutes ?? 0, 0, MAX_LEAVE_ENTITLEMENT_MINUTES)
const detailOf = ({ leaveYear, minutes }: Allowance) =>
  `${leaveYear} · ${minutes === null ? 'none' : formatMinutes(minutes)}`

const setAllowance = writingMember<Allowance>(MANAGE_LEAVE, TIME_REFUSALS.setLeaveRank, (ctx, asker, member, asked) => {
  if (!isSound(asked)) return REFUSALS.badValue
  const { leaveYear, minutes } = asked
  const key = keyOf(member, leaveYear)
  changePerson(ctx, member, () =>
    minutes === null
      ? sickAllowances.delete(ctx, key)
      : sickAllowances.set(ctx, key, { ...whoOf(member), leaveYear, minutes }),
  )
  audit(ctx, asker, 'sick.allowance', personAsTarget(ctx, member.userId), detailOf(asked))
})

const setDefault: TimeAction<Allowance> = (ctx, asker, asked) => {
  if (!isSound(asked)) return REFUSALS.badValue
  const { leaveYear, minutes } = asked
  const { [leaveYear]: _, ...others } = settingsOf(ctx, asker).sickDefaults
  const sickDefaults = minutes === null ? others : { ...others, [leaveYear]: minutes }
  const present = presentIn(ctx, asker.communityId)
  const userIds = present.map(({ userId }) => userId)
  changePeople(ctx, asker, userIds, () => updateSettings(ctx, asker, { sickDefaults }))
  for (const reader of present.filter((each) => holdsAny(each, MANAGE_LEAVE)))
    sendTo(ctx, reader.userId, setupListFrame(ctx, colleagueFrom(ctx, reader), leaveYear))
  audit(ctx, asker, 'time.policy', {}, `sick allowance ${detailOf(asked)}`)
}

const setRetention: TimeAction<{ years: number }> = (ctx, asker, { years }) => {
  if (!isSickRetainYears(years)) return REFUSALS.badValue
  const kept = yearsKept(ctx, asker.community)
  const untilTs = ctx.clock.now() + SICK_RETAIN_SHORTEN_GRACE_DAYS * DAY_MS
  const sickRetainGrace = years < kept ? { untilTs, years: kept } : undefined
  setPolicy(ctx, asker, { sickRetainYears: years, sickRetainGrace }, `sick reports kept for ${plural(years, 'year')}`)
}

const ALLOWANCE = { leaveYear: isLeaveYear, minutes: orNull(number) }

export const sickSettings: Domain = {
  features: { sickPot: true, sickRetention: true },
  frames: [
    on('sick-allowance-set', { ...ON_MEMBER, ...ALLOWANCE }, inCompany(MANAGE_LEAVE, setAllowance)),
    on('sick-allowance-default-set', { ...IN_COMMUNITY, ...ALLOWANCE }, inCompany(MANAGE_LEAVE, setDefault)),
    on('sick-retention-set', { ...IN_COMMUNITY, years: number }, inCompany(MANAGE_LEAVE, setRetention)),
  ],
}
