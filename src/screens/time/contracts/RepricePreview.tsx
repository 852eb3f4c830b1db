// What a change of contract does to approved leave and to days that the member planned.
import type { RepricedRequest, ScheduleImpactFrame } from '../../../../shared/frames/index.ts'
import { timeSpanLabel } from '../../../../shared/time/calendar-days.ts'
import { formatMinutes } from '../../../../shared/time/minutes.ts'
import { needsLeaveManager, needsLeaveText, repriceSummary, resetDaysText } from '../../../domains/time/index.ts'
import { StatusLine } from '../../../ground/ui/controls/index.ts'
import { SettingsNote } from '../../../ground/ui/rows/index.ts'
import styles from './contracts.module.css'

/**
 * One leave request, with its price before and after if both are known. The test is against
 * `undefined` because 0 is a real price: a change from 480 to 0 minutes is still shown. The note
 * on the balance needs `deducts` to be exactly false, so a missing value adds nothing.
 */
function RepricedLine({ request: { fromDay, toDay, oldMinutes, newMinutes, deducts } }: { request: RepricedRequest }) {
  return (
    <li>
      <span>{timeSpanLabel(fromDay, toDay)}</span>{' '}
      {oldMinutes !== undefined && newMinutes !== undefined && (
        <span className="num">
          {formatMinutes(oldMinutes)} <span aria-hidden>→</span>
          <span className="sr">becomes</span> {formatMinutes(newMinutes)}
          {deducts === false && ', not from the balance'}
        </span>
      )}
    </li>
  )
}

interface RepricePreviewProps {
  frame: ScheduleImpactFrame
  nameOf(userId: string): string
}

/**
 * The order of the cases matters. Without requests nothing is drawn, even if `needsLeave` is set.
 * With it, the error replaces the list and the promise that saving re-prices the leave.
 */
function RepricePreview({ frame, nameOf }: RepricePreviewProps) {
  if (frame.requests.length === 0) return null
  if (frame.needsLeave) return <SettingsNote tone="error">{needsLeaveText(frame, nameOf)}</SettingsNote>
  return (
    <div className={`note warn ${styles.preview}`}>
      <b>{repriceSummary(frame)}</b>
      <ul className={styles.prices}>
        {frame.requests.map((request) => (
          <RepricedLine key={request.id} request={request} />
        ))}
      </ul>
      <p>Saving re-prices this leave and records it. It stays approved, and can still be undone.</p>
    </div>
  )
}

/**
 * Puts the impact into one line of text for the status line. A part that doesn't apply is false or
 * 0 and is filtered out before the join: with no leave to report and `flexResets` of 2, only the
 * sentence about the resets is left.
 */
function spokenImpact(frame: ScheduleImpactFrame, name: string, nameOf: RepricePreviewProps['nameOf']): string {
  const leave = needsLeaveManager(frame)
    ? needsLeaveText(frame, nameOf)
    : frame.requests.length > 0 && repriceSummary(frame)
  const resets = frame.flexResets && `Saving resets ${resetDaysText(frame.flexResets, name)}.`
  return [leave, resets].filter(Boolean).join(' ')
}

interface ImpactPreviewProps extends Pick<RepricePreviewProps, 'nameOf'> {
  frame: ScheduleImpactFrame | null
  name: string
}

/**
 * Leave and resets are judged separately, so a frame can show either, both or neither. The resets
 * use a ternary because `&&` on a count of 0 would print the 0. The status line is rendered even
 * while `frame` is null, so that its text changes in place when an impact arrives.
 */
export function ImpactPreview({ frame, name, nameOf }: ImpactPreviewProps) {
  return (
    <>
      {frame && <RepricePreview frame={frame} nameOf={nameOf} />}
      {frame?.flexResets ? (
        <div className={`note warn ${styles.preview}`}>
          <b>This resets {resetDaysText(frame.flexResets, name)}.</b>
          <p>Those days follow the new hours from the date this applies. They can plan them again.</p>
        </div>
      ) : null}
      <StatusLine unseen>{frame && spokenImpact(frame, name, nameOf)}</StatusLine>
    </>
  )
}
