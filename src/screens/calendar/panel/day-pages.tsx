// The pages about one's own hours, a holiday and a colleague who is out.

import type { DayBlocks, ScheduleRecord } from '../../../../shared/frames/index.ts'
import { timeAbility } from '../../../../shared/time/abilities.ts'
import { weekdayOfDayKey } from '../../../../shared/time/calendar-days.ts'
import { dayBlockMinutes } from '../../../../shared/time/hours/blocks.ts'
import { scheduleForDay } from '../../../../shared/time/hours/day-hours.ts'
import { dayRules, describeDayRules, rulesForContract } from '../../../../shared/time/hours/rule-sets.ts'
import { dayHoursText, formatMinutes } from '../../../../shared/time/minutes.ts'
import { deviceTimeZone, sameZone } from '../../../../shared/time/zones.ts'
import { outPhrase, type SpanItemOf } from '../../../domains/calendar/index.ts'
import { useTimeActor, useTimeApi } from '../../../domains/time/index.ts'
import { CommunityHoursSection, MemberApprovedLeave } from '../../time/index.ts'
import { daysLabel, dotted } from '../views/words.ts'
import type { PanelContext } from './page-context.ts'
import styles from './panel.module.css'

interface DayPageProps {
  ctx: PanelContext
  day: string
}

/**
 * Starts with a space because it follows the full stop of the contract line directly.
 */
const OTHER_ZONE = ' The grid draws these hours in your own time zone, so they may sit at different clock times here.'

/**
 * Only missing blocks read as not known. An empty list is truthy, so a free day still goes through
 * dayHoursText.
 */
const hoursText = (blocks: DayBlocks | null | undefined) => (blocks ? dayHoursText(blocks) : 'not known for this day')

/**
 * Joins two sources: the facts of the day come from the calendar data, while the section below
 * edits from that day on and reports its draft to the panel, which then asks before leaving.
 */
export function HoursPage({ ctx, day }: DayPageProps) {
  const { community, self, data, panel } = ctx
  // Without a schedule that applies to the day, or before the schedules are there, the contract
  // lines are left out and the hours remain.
  const contract = scheduleForDay(data.t.schedules ?? [], day)
  return (
    <>
      <div className={styles.facts}>
        <p>
          <b>{ctx.labelFor(day)}</b>: {hoursText(data.blocksFor(day))}
        </p>
        {contract && <ContractHints {...{ ctx, day, contract }} />}
      </div>
      <CommunityHoursSection
        community={community}
        selfId={self.id}
        variant="panel"
        startDay={day}
        onDirtyChange={panel.onDraftDirty}
      />
    </>
  )
}

/**
 * A component of its own because it calls a hook, which HoursPage could not do only when there is
 * a contract.
 */
function ContractHints({ ctx, day, contract }: DayPageProps & { contract: ScheduleRecord }) {
  const sets = useTimeApi((api) => api.workingRules[ctx.community.id])
  // Falsy when the feature is off, when the rule sets have not arrived or when none fits the
  // contract. Each of these drops the rules line and keeps the contract line.
  const set = ctx.features.flexHours && sets && rulesForContract(contract.workingRulesId, sets)
  // Hours that are not known count as no blocks here, so the sum always has a list to work on.
  const minutes = dayBlockMinutes(ctx.data.blocksFor(day) ?? [])
  // The rules depend on the weekday and on the contract's own core overrides, and are then
  // described against the minutes scheduled for that day.
  const rules = set && describeDayRules(dayRules(set, weekdayOfDayKey(day), contract.coreOverrides), minutes)
  return (
    <>
      <p className="field-note">
        Your contract: {formatMinutes(contract.contractedWeeklyMinutes)} a week, in {contract.zone}, since{' '}
        {ctx.labelFor(contract.effectiveFrom)}.{!sameZone(contract.zone, deviceTimeZone()) && OTHER_ZONE}
      </p>
      {rules && <p className="field-note">{rules}</p>}
    </>
  )
}

/**
 * The blocks of the day choose the wording: with one block or more the holiday is a working day.
 */
export const Holiday = ({ ctx, day }: DayPageProps) => (
  <div className={styles.facts}>
    <p>{ctx.labelFor(day)}</p>
    <p className="field-note">
      {ctx.data.blocksFor(day)?.length
        ? 'A public holiday — but you are scheduled to work it.'
        : 'A public holiday. You don’t work it, and leave over it costs nothing for this day.'}
    </p>
  </div>
)

/**
 * Serves colleagues and managers alike. Both see the days, and only someone who may undo the
 * member's leave also gets the list of it.
 */
export function Out({ ctx, item }: { ctx: PanelContext; item: SpanItemOf<'out'> }) {
  const { community, isCompany, data } = ctx
  const { typeName, typeDeducts, nameOf } = data.t
  const { userId } = item
  const { actor, subjectOf } = useTimeActor(community, ctx.self.id)
  // With the feature off the member is not even looked up, so everyone gets the general wording
  // and no leave list.
  const member = ctx.features.leaveApprovedList ? ctx.roster?.[userId] : undefined
  // The member is part of this constant on purpose: testing manages below also proves to
  // TypeScript that member is defined, which the use of its displayName relies on.
  const manages = member && timeAbility('undoLeave', actor, subjectOf(member), { isCompany }).state === 'enabled'
  // The hours are added to the days only for an item with a startTs. Without one the line names
  // the days alone.
  const days = daysLabel(item, ctx.paging.todayKey, ctx.labelFor(item.fromDay))
  return (
    <>
      <div className={styles.facts}>
        <p>{dotted(days, item.startTs === undefined ? undefined : outPhrase(item))}</p>
        <p className="field-note">
          {manages
            ? 'Colleagues see only that they are away, never the reason. You see their leave below because you manage it.'
            : 'Only that they are away is shared with colleagues — never the reason.'}
        </p>
      </div>
      {manages && (
        <MemberApprovedLeave
          {...{ community, userId, typeName, typeDeducts, nameOf }}
          name={member.displayName}
          within={item}
        />
      )}
    </>
  )
}
