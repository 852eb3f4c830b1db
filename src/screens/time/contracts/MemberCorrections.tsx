/*
 * Lists the days of one member that were corrected recently, each with its hours before and after,
 * the day of the correction and who made it. The exported component checks the connection's
 * feature and draws the titled section. The list inside it asks for the corrections and reads the
 * answer from the time store, by community and then by user. Until there is an entry for the
 * member, a load note with a retry takes its place.
 */
import { isolate } from '../../../../shared/bidi.ts'
import type { CommunityRecord } from '../../../../shared/frames/index.ts'
import { calendarDayLabel } from '../../../../shared/time/calendar-days.ts'
import { correctionKey } from '../../../../shared/time/hours/deviation-ranges.ts'
import { RECENT_CORRECTIONS_DAYS } from '../../../../shared/time/limits.ts'
import { dayHoursText } from '../../../../shared/time/minutes.ts'
import { calendarDayInZone } from '../../../../shared/time/zones.ts'
import { useNameOf, useTimeApi, useTimeReads } from '../../../domains/time/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { SettingsChip } from '../../../ground/ui/rows/index.ts'
import { LoadNote } from '../common/index.ts'
import styles from './contracts.module.css'

const TITLE = `Corrections made in the last ${RECENT_CORRECTIONS_DAYS} days`

interface MemberCorrectionsProps {
  community: CommunityRecord
  userId: string
  /** Both the member's. */
  todayKey: string
  zone: string
  /** False where the host has a title of its own. */
  heading?: boolean
  /**
   * Without this handler each day is plain bold text instead of a button.
   */
  onOpenDay?(day: string): void
}

function CorrectionList({ community: { id: communityId }, userId, todayKey, zone, onOpenDay }: MemberCorrectionsProps) {
  const { timedOut, retry } = useTimeReads([{ type: 'schedule-corrections-req', communityId, userId }], {
    refresh: true,
  })
  // Undefined means that no answer is held yet, while an empty array is an answer: the first gives
  // the load note, the second the sentence that nothing was corrected.
  const corrections = useTimeApi((api) => api.scheduleCorrections[communityId]?.[userId])
  const nameOf = useNameOf(communityId)
  const labelOf = (day: string) => calendarDayLabel(day, todayKey)

  if (!corrections)
    return (
      <LoadNote
        failed={timedOut}
        loading="Loading the corrections…"
        failure="The corrections didn’t load."
        onRetry={retry}
      />
    )
  if (corrections.length === 0)
    return <p className="field-note">No day has been corrected in the last {RECENT_CORRECTIONS_DAYS} days.</p>
  return (
    <ul>
      {corrections.map((correction) => {
        // `dayKey` is already a calendar day, but `correctedAt` is a moment. It has to become a
        // day in the member's zone before it can be labelled against the member's today.
        const { dayKey, before, after, correctedAt, correctedBy } = correction
        return (
          <li key={correctionKey(correction)} className={styles.correction}>
            {onOpenDay ? (
              <button type="button" className="link" onClick={() => onOpenDay(dayKey)}>
                {labelOf(dayKey)}
              </button>
            ) : (
              <b>{labelOf(dayKey)}</b>
            )}
            <SettingsChip>
              Corrected {labelOf(calendarDayInZone(correctedAt, zone))} by {isolate(nameOf(correctedBy))}
            </SettingsChip>
            <p className="field-note num">
              was {dayHoursText(before)} → now {dayHoursText(after)}
            </p>
          </li>
        )
      })}
    </ul>
  )
}

export function MemberCorrections(props: MemberCorrectionsProps) {
  // The check stands outside `CorrectionList`, so that where the feature is off the list never
  // mounts and its request is not made.
  if (!useConnectionApi((api) => api.features.recentCorrections)) return null
  return (
    <section className={styles.corrections} aria-label={TITLE}>
      {props.heading !== false && <h3>{TITLE}</h3>}
      <CorrectionList {...props} />
    </section>
  )
}
