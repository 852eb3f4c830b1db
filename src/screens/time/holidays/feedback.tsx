// What every holiday form and row shows of its write.
import type { HolidayImpactFrame } from '../../../../shared/frames/index.ts'
import { balanceChangeText } from '../../../../shared/time/leave/balance.ts'
import type { HolidayWriter } from '../../../domains/time/index.ts'
import { useLasting } from '../../../ground/state/lasting.ts'
import { Button, UNREAD_MS } from '../../../ground/ui/controls/index.ts'
import { Actions, ErrorLine, StickyActions } from '../common/index.ts'
import styles from './holidays.module.css'

/**
 * Shared by the main button's second press and the confirm button under a row, so both name the
 * same consequence.
 */
const REPRICE = 'Save and re-price leave'

/**
 * One request for one person reads "an approved leave request for 1 person"; three requests for
 * two people read "3 approved leave requests for 2 people".
 */
function holidayImpactSummary({ requests, people, years }: HolidayImpactFrame): string {
  const what = requests === 1 ? 'an approved leave request' : `${requests} approved leave requests`
  return `This changes ${what} for ${people === 1 ? '1 person' : `${people} people`}: ${balanceChangeText(years)}.`
}

/** `withActions` is for a row's one-press action. In a form, the main button takes the second press. */
export function WriteFeedback({ w, withActions }: { w: HolidayWriter; withActions?: boolean }) {
  // The live region stays mounted even when empty, because screen readers announce changes
  // reliably only in a region that is already on the page.
  return (
    <div aria-live="polite" className={`live-region ${styles.feedback}`}>
      <ErrorLine>{w.error}</ErrorLine>
      {w.impact && (
        <div role="status" className={styles.impact}>
          <b>{holidayImpactSummary(w.impact)}</b>
          <p>Saving re-prices this leave and records it. It stays approved.</p>
          {withActions && (
            <Actions>
              <Button type="button" variant="ghost" onClick={w.reset}>
                Cancel
              </Button>
              <PrimaryButton w={w} label={REPRICE} onSubmit={w.confirm} />
            </Actions>
          )}
        </div>
      )}
    </div>
  )
}

interface PrimaryButtonProps {
  w: HolidayWriter
  label: string
  disabled?: boolean
  onSubmit(): void
}

/**
 * One button serves both presses. The first runs onSubmit; if the write comes back with an impact,
 * the label changes and the next press runs w.confirm instead. From then on the caller's disabled
 * flag no longer counts, only whether the impact has been up long enough.
 */
export function PrimaryButton({ w, label, disabled = false, onSubmit }: PrimaryButtonProps) {
  const next = w.impact ? REPRICE : label
  // Holds the second press until the impact has stood for UNREAD_MS with the write idle, so a
  // quick double click does not confirm a text nobody has read.
  const isRead = useLasting(w.impact !== null && !w.busy, UNREAD_MS)
  return (
    <Button
      type="button"
      variant="primary"
      unavailable={w.locked || (w.impact ? !isRead : disabled)}
      loading={w.busy}
      onClick={() => (w.impact ? w.confirm() : onSubmit())}
    >
      {w.busy ? 'Saving…' : next}
    </Button>
  )
}

interface EditorFootProps extends PrimaryButtonProps {
  refusal?: string | null
  onCancel?(): void
}

/** The last lines of an editor. */
export function EditorFoot({ refusal, onCancel, ...primary }: EditorFootProps) {
  // An impact takes precedence over an error as the answer given to StickyActions.
  return (
    <>
      <WriteFeedback w={primary.w} />
      <StickyActions refusal={refusal} answer={primary.w.impact ?? primary.w.error}>
        {onCancel && (
          <Button type="button" variant="ghost" unavailable={primary.w.busy} onClick={onCancel}>
            Cancel
          </Button>
        )}
        <PrimaryButton {...primary} />
      </StickyActions>
    </>
  )
}
