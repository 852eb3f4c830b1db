import Repeat from 'lucide-react/icons/repeat'
import { isolate } from '../../../../shared/bidi.ts'
import { rangeHolds, weekdayOfDayKey } from '../../../../shared/time/calendar-days.ts'
import { WEEKDAY_NAMES } from '../../../../shared/time/hours/weeks.ts'
import {
  placeTimeIfDifferent,
  WORK_LOCATION_GLYPH,
  WORK_LOCATION_PART_LABEL,
  workLocationLabel,
} from '../../../../shared/time/work-location.ts'
import { deviceTimeZone } from '../../../../shared/time/zones.ts'
import { type WorkDayMark, workDayMarks } from '../../../domains/time/index.ts'
import { useNowTick } from '../../../ground/state/now-tick.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { LoadNote, Note } from '../common/index.ts'
import styles from './places.module.css'
import { stretchLabel, WhereIWorkForm, type WhereIWorkFormProps } from './WhereIWorkForm.tsx'

const OUTSIDE_WINDOW =
  'Where people work goes from last week to as far ahead as your company plans — this day is outside that.'

interface WorkDayCardProps extends WhereIWorkFormProps {
  selfId: string
  name: string
  /** What else there is to say of that day, such as leave or a holiday. */
  firstLines: readonly string[]
  onOpenPattern?(): void
}

export function WorkDayCard(props: WorkDayCardProps) {
  const { firstLines, onOpenPattern } = props
  const isOwn = props.userId === props.selfId
  return (
    <>
      {firstLines.map((line, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two lines may say the same
        <p key={at}>{line}</p>
      ))}
      <Marks {...props} />
      {isOwn && <WhereIWorkForm key={props.day} {...props} />}
      {isOwn && onOpenPattern && (
        <Button type="button" variant="ghost" onClick={onOpenPattern}>
          <Repeat className="icon s" aria-hidden />
          My usual week…
        </Button>
      )}
    </>
  )
}

function Marks(props: WorkDayCardProps) {
  const { read, day, userId, selfId, name } = props
  if (!rangeHolds(read.window, day)) return <Note>{OUTSIDE_WINDOW}</Note>
  if (!read.covers(day, day)) {
    return (
      <LoadNote
        failed={read.state === 'failed'}
        loading="Loading where people work…"
        failure="Where people work didn’t load."
        retryLabel="Retry"
        onRetry={read.retry}
      />
    )
  }
  const marks = workDayMarks(read, userId, day)
  if (marks.length === 0) {
    if (userId === selfId) return <Note>You haven’t said where you work on this day.</Note>
    return <Note>{isolate(name)} hasn’t said where they work on this day.</Note>
  }
  return (
    <ul className={styles.marks}>
      {marks.map((mark) => (
        <MarkLine key={mark.part} mark={mark} {...props} />
      ))}
    </ul>
  )
}

function MarkLine({ mark: { part, loc, span, usual }, read, day, todayKey }: WorkDayCardProps & { mark: WorkDayMark }) {
  const now = useNowTick()
  const timeThere = day === todayKey && placeTimeIfDifferent(now, loc, read.offices, deviceTimeZone())
  return (
    <li>
      <span aria-hidden>{WORK_LOCATION_GLYPH[loc.kind]}</span>
      <div>
        {part !== 'day' && <b>{WORK_LOCATION_PART_LABEL[part]}: </b>}
        <bdi>{workLocationLabel(loc, read.offices)}</bdi>
        {usual && <span className="field-note"> · every {WEEKDAY_NAMES[weekdayOfDayKey(day)]}</span>}
        {span && span.fromDay !== span.toDay && <span className="field-note"> · {stretchLabel(span, todayKey)}</span>}
        {timeThere && <Note>It’s {timeThere}</Note>}
      </div>
    </li>
  )
}
