import { dayKey } from '../../../../shared/days.ts'
import type { CommunityRecord } from '../../../../shared/frames/index.ts'
import { plural } from '../../../../shared/text.ts'
import { calendarDayLabel } from '../../../../shared/time/calendar-days.ts'
import {
  SICK_RETAIN_SHORTEN_GRACE_DAYS as GRACE_DAYS,
  SICK_RETAIN_YEARS,
  SICK_RETAIN_YEARS_MAX,
  SICK_RETAIN_YEARS_MIN,
  sickRetainYearsOf,
} from '../../../../shared/time/sick.ts'
import { useInFlight } from '../../../domains/communities/index.ts'
import { useConfirmedWrite, useTimeApi, useWhenChanged } from '../../../domains/time/index.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { useConfirm } from '../../../ground/ui/feedback/index.ts'
import { useFollowedText } from '../common/index.ts'
import styles from './leave.module.css'
import { WriteLine } from './WriteLine.tsx'

const YEARS = Array.from(
  { length: SICK_RETAIN_YEARS_MAX - SICK_RETAIN_YEARS_MIN + 1 },
  (_, at) => SICK_RETAIN_YEARS_MIN + at,
)

const yearsLabel = (years: number) => plural(years, 'year')

const shorteningQuestion = (years: number, stored: number) => ({
  title: `Keep sick reports for ${yearsLabel(years)}?`,
  body: `Reports that ended more than ${yearsLabel(years)} ago are deleted in ${GRACE_DAYS} days, for everyone in this company. Until then you can put it back; after that it can’t be undone.`,
  confirmLabel: 'Delete older reports',
  cancelLabel: `Keep ${yearsLabel(stored)}`,
})

/** What the chosen or the stored retention is about to delete. */
function deletionNote({ sickRetainGrace: grace }: CommunityRecord, years: number, stored: number): string | null {
  if (years < stored)
    return `Saving deletes every sick report that ended more than ${yearsLabel(years)} ago, for everyone, ${GRACE_DAYS} days from now.`
  if (years > stored || !grace || grace.untilTs <= Date.now()) return null
  const from = calendarDayLabel(dayKey(grace.untilTs))
  return `Reports older than ${yearsLabel(stored)} are deleted from ${from}; until then ${yearsLabel(grace.years)} are kept, and you can put it back.`
}

export function SickRetentionField({ community }: { community: CommunityRecord }) {
  const setSickRetention = useTimeApi((api) => api.setSickRetention)
  const stored = sickRetainYearsOf(community.sickRetainYears)
  const [chosen, setChosen] = useFollowedText(String(stored))
  const flight = useInFlight('sick-retention-set', community.id)
  const write = useConfirmedWrite({
    frameType: 'sick-retention-set',
    ref: community.id,
    current: stored,
    send(years: number) {
      flight.start()
      setSickRetention(community.id, years)
    },
    landed: Object.is,
    onLanded: flight.settle,
  })
  useWhenChanged(stored, write.clear)

  const [years, confirm] = [Number(chosen), useConfirm()]
  const [changed, deletes] = [years !== stored, years < stored]
  async function save() {
    if (!deletes || (await confirm(shorteningQuestion(years, stored)))) write.start(years)
  }
  function choose(value: string) {
    setChosen(value)
    write.clear()
    flight.clearError()
  }

  const note = deletionNote(community, years, stored)
  const action = deletes ? 'Save and delete' : 'Save'
  return (
    <div className={styles.trailing}>
      <div className={styles.line}>
        <select
          className="select"
          aria-label="Keep ended sick reports for"
          value={chosen}
          onChange={({ target }) => choose(target.value)}
        >
          {YEARS.map((option) => (
            <option key={option} value={option}>
              {yearsLabel(option)}
              {option === SICK_RETAIN_YEARS && ' (default)'}
            </option>
          ))}
        </select>
        <Button
          type="button"
          variant={deletes ? 'danger' : 'neutral'}
          unavailable={!changed || write.locked}
          onClick={save}
        >
          {write.busy ? 'Saving…' : action}
        </Button>
      </div>
      <WriteLine
        problem={flight.error}
        status={write.status}
        saved={!changed && `Saved. ${note ?? `Ended sick reports are kept for ${yearsLabel(stored)}.`}`}
      >
        {write.busy ? 'Saving…' : note}
      </WriteLine>
    </div>
  )
}
