// One day of a colleague, for someone who may set their hours.
import { useEffect, useRef } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import type { CommunityRecord, DayBlocks, RosterMember } from '../../../../shared/frames/index.ts'
import { addCalendarDays, calendarDayLabel, type DayRange, rangeHolds } from '../../../../shared/time/calendar-days.ts'
import { HOURS_OFFLINE } from '../../../../shared/time/hours/changes.ts'
import { correctionKey } from '../../../../shared/time/hours/deviation-ranges.ts'
import { EMPLOYER_EARLIEST_DAY, SCHEDULE_HORIZON_MAX_DAYS } from '../../../../shared/time/limits.ts'
import { dayHoursText } from '../../../../shared/time/minutes.ts'
import { TIME_REFUSALS } from '../../../../shared/time/refusals.ts'
import { calendarDayInZone, deviceTimeZone, sameZone } from '../../../../shared/time/zones.ts'
import {
  type MemberCalendar,
  type MemberDayKind,
  memberDayKind,
  memberDaysRead,
  useNameOf,
  useTimeReads,
} from '../../../domains/time/index.ts'
import { Button, StatusLine } from '../../../ground/ui/controls/index.ts'
import { SettingsNote } from '../../../ground/ui/rows/index.ts'
import { Actions, DayEditor, ErrorLine, LoadNote, useTellDirty } from '../common/index.ts'
import styles from './approver.module.css'
import { useDayWrite } from './use-day-write.ts'

interface MemberDayCardProps {
  community: CommunityRecord
  member: Pick<RosterMember, 'userId' | 'displayName'>
  cal: MemberCalendar
  dayKey: string
  /** Told whether there is an unsaved edit, and told false when the card closes. */
  onDirtyChange?(dirty: boolean): void
}

const employerWindow = (todayKey: string): DayRange => ({
  fromDay: EMPLOYER_EARLIEST_DAY,
  toDay: addCalendarDays(todayKey, SCHEDULE_HORIZON_MAX_DAYS),
})

const memberDayWritable = (kind: MemberDayKind) => kind !== 'unknown' && kind !== 'noContract' && kind !== 'leave'

const kindLine = (kind: Exclude<MemberDayKind, 'unknown'>, name: string, label: string, holiday: string): string =>
  ({
    leave: TIME_REFUSALS.dayCoveredByLeave(label),
    request: 'Changed for this day by an approved request.',
    flex: `${name} planned this day themselves, on flexible hours.`,
    changed: 'Changed for this day only. Back to the standard week drops the change.',
    noContract: `${name} has no working schedule on this day, so there is nothing to change. A contract is set in their working schedule (People & org chart).`,
    holiday: `${isolate(holiday)} — a public holiday on ${name}’s calendar, so not worked. You can still set hours for it.`,
    standard: `${name}’s contracted week.`,
  })[kind]

function dayText(kind: MemberDayKind, blocks: DayBlocks | null): string {
  if (!blocks) return kind === 'unknown' ? 'not loaded yet' : 'no working schedule'
  return kind === 'leave' && blocks.length === 0 ? 'on leave' : dayHoursText(blocks)
}

/** Another day or member is a new card. */
export const MemberDayCard = (props: MemberDayCardProps) => (
  <DayCard key={`${props.member.userId}|${props.dayKey}`} {...props} />
)

function DayCard({ community, member, cal, dayKey, onDirtyChange }: MemberDayCardProps) {
  const name = isolate(member.displayName)
  const label = calendarDayLabel(dayKey, cal.todayKey)
  const write = useDayWrite({ communityId: community.id, cal, dayKey, label, name })
  useTellDirty(write.dirty, onDirtyChange)

  const readsDay = cal.history !== undefined && !cal.cacheFor(dayKey)
  const ownRead = useTimeReads([readsDay && memberDaysRead(community.id, member.userId, dayKey)])
  function retry() {
    ownRead.retry()
    cal.retry()
  }

  const [blocks, row, holiday, zone] = [
    cal.blocksFor(dayKey),
    cal.rowFor(dayKey),
    cal.holidayOf(dayKey),
    cal.zoneFor(dayKey),
  ]
  const kind = memberDayKind({ covered: cal.knows(dayKey), blocks, row, holiday })
  const window = employerWindow(cal.todayKey)
  const editable = memberDayWritable(kind) && rangeHolds(window, dayKey)

  return (
    <div className={styles.stack}>
      <div className={styles.lines}>
        <p>
          <b>{label}:</b> {dayText(kind, blocks)}
        </p>
        {kind === 'unknown' ? (
          <LoadNote
            failed={ownRead.timedOut || cal.state === 'failed'}
            loading={`Loading ${name}’s hours…`}
            failure={`${name}’s hours for this day didn’t load.`}
            onRetry={retry}
          />
        ) : (
          <p className="field-note">{kindLine(kind, name, label, holiday ?? '')}</p>
        )}
        {zone && !sameZone(zone, deviceTimeZone()) && (
          <p className="field-note">
            These are {name}’s hours in {zone}, the time zone of their contract. The grid draws them in your own time
            zone.
          </p>
        )}
      </div>
      {kind !== 'unknown' && !rangeHolds(window, dayKey) && (
        <SettingsNote tone="info">
          Days more than two years ahead can’t be changed yet — the furthest is{' '}
          {calendarDayLabel(window.toDay, cal.todayKey)}.
        </SettingsNote>
      )}
      {editable && dayKey < cal.todayKey && (
        <SettingsNote tone="warn">
          This day has already passed — saving records a correction against your name.
        </SettingsNote>
      )}
      {editable && <DayEditor name={label} blocks={write.blocks} onChange={write.change} />}
      <ErrorLine>{write.error}</ErrorLine>
      <StatusLine>{editable && !write.online ? HOURS_OFFLINE : write.note}</StatusLine>
      {editable && <DayActions write={write} deviates={row !== undefined} />}
      <Corrections communityId={community.id} cal={cal} dayKey={dayKey} />
    </div>
  )
}

function DayActions({ write, deviates }: { write: ReturnType<typeof useDayWrite>; deviates: boolean }) {
  const { dirty, sending } = write
  const saveButton = useRef<HTMLButtonElement>(null)
  const inert = sending !== null || !write.online
  // The button that was pressed goes away.
  useEffect(() => void (sending === 'revert' && saveButton.current?.focus()), [sending])
  function discard() {
    write.discard()
    saveButton.current?.focus()
  }
  return (
    <Actions>
      {dirty && !sending && (
        <Button type="button" variant="ghost" onClick={discard}>
          Discard changes
        </Button>
      )}
      {deviates && !dirty && (
        <Button type="button" variant="ghost" unavailable={inert} onClick={write.revert}>
          {sending === 'revert' ? 'Reverting…' : 'Back to the standard week'}
        </Button>
      )}
      <Button
        ref={saveButton}
        type="button"
        variant="primary"
        unavailable={inert}
        aria-busy={sending !== null || undefined}
        onClick={write.save}
      >
        {sending === 'save' ? 'Saving…' : 'Save this day'}
      </Button>
    </Actions>
  )
}

function Corrections({ communityId, cal, dayKey }: { communityId: string; cal: MemberCalendar; dayKey: string }) {
  const nameOf = useNameOf(communityId)
  const corrections = cal.cacheFor(dayKey)?.corrections.filter((correction) => correction.dayKey === dayKey) ?? []
  if (corrections.length === 0) return null
  return (
    <section className={styles.corrections}>
      <h3 className={styles.heading}>Corrections to this day</h3>
      <ul className={styles.list}>
        {corrections
          .sort((a, b) => b.correctedAt - a.correctedAt)
          .map((correction) => (
            <li key={correctionKey(correction)}>
              {calendarDayLabel(calendarDayInZone(correction.correctedAt, cal.zone), cal.todayKey)} by{' '}
              <bdi>{nameOf(correction.correctedBy)}</bdi>
              <p className="field-note">
                was {dayHoursText(correction.before)} → now {dayHoursText(correction.after)}
              </p>
            </li>
          ))}
      </ul>
    </section>
  )
}
