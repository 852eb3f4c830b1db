/*
 * Shows the dialog for asking for time off, either as a leave request or as one of the two kinds
 * that move hours. The sheet picks one body and one footer per state and puts both in the same
 * frame: no contracted hours first, then the hour kinds, then leave. The leave draft lives in a
 * hook at the top, so it survives switching between kinds. AskSheetHost supplies the server call,
 * the parking of drafts and the hours form.
 */
import { type ReactNode, useState } from 'react'
import type { CommunityRecord, LeaveAsk } from '../../../../shared/frames/index.ts'
import { SHORTER_DAY_HINT } from '../../../../shared/time/hours/changes.ts'
import { TIME_REFUSALS } from '../../../../shared/time/refusals.ts'
import {
  type AskDraft,
  type AskSheet,
  type AskStart,
  type MyTime,
  useAskLeave,
  useTimeApi,
} from '../../../domains/time/index.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { Modal } from '../../../ground/ui/overlay/index.ts'
import { OwnerOrAbove } from '../common/index.ts'
import { AskFields, NoLeaveTypes } from './AskFields.tsx'
import styles from './ask.module.css'
import { Choice } from './Choice.tsx'
import { CommunityHoursSection } from './CommunityHoursSection.tsx'
import { FootPlace } from './foot-place.ts'
import { BlockingNote } from './notes.tsx'

const TITLE = 'Ask for time off'

const KINDS = [
  { value: 'leave', label: 'Leave' },
  { value: 'shorter', label: 'Shorter day' },
  { value: 'swap', label: 'Swap hours' },
] as const

type Kind = (typeof KINDS)[number]['value']

interface AskLeaveSheetProps extends AskStart {
  t: MyTime
  onSend(ask: LeaveAsk): void
  /** Also called when the sent request has arrived. */
  onClose(): void
  /** Keeps the draft while the member visits the settings. */
  onPark?(draft: AskDraft): void
  /**
   * Runs when the settings close again, by which time this sheet has closed itself.
   */
  onSettingsReturn?(): void
  renderHours?(kind: Exclude<Kind, 'leave'>, onDone: () => void): ReactNode
}

/**
 * The props that aren’t named here are the starting values, and they go to the hook as they came.
 */
function AskLeaveSheet({ t, onSend, onClose, onPark, onSettingsReturn, renderHours, ...start }: AskLeaveSheetProps) {
  // Landing closes the sheet, so a request that is still on its way leaves it open, with the
  // button reading “Sending…”.
  const ask = useAskLeave(t, { ...start, onLanded: onClose })
  const [kind, setKind] = useState<Kind>('leave')
  // Held in state and not in a ref, because the footer’s element exists only after the first
  // render. Storing it triggers another one, which hands the element to the hours form.
  const [footPlace, setFootPlace] = useState<HTMLElement | null>(null)

  // The draft is taken before closing, while the form is still there. If there is nothing to park,
  // the sheet just closes.
  function parkAndClose() {
    const draft = ask.draftToPark()
    if (draft) onPark?.(draft)
    onClose()
  }
  const close = (label: string, variant: 'primary' | 'ghost' = 'ghost') => (
    <Button type="button" variant={variant} onClick={() => onClose()}>
      {label}
    </Button>
  )
  // The choice of kind needs both a way to draw the hour kinds and a schedule.
  const sheet = (body: ReactNode, foot: ReactNode) => (
    <Modal title={TITLE} ariaLabel={TITLE} className={styles.sheet} onClose={onClose}>
      <div className={styles.body}>
        {renderHours && t.scheduleFrom !== null && (
          <Choice label="What you need" options={KINDS} value={kind} onPick={setKind} />
        )}
        {body}
      </div>
      <footer>{foot}</footer>
    </Modal>
  )

  // Comes before the kinds, since no kind can be used without contracted hours.
  if (t.scheduleFrom === null) {
    return sheet(
      <BlockingNote>
        <b>{TIME_REFUSALS.noSchedule}</b> Leave is priced from your contracted hours.{' '}
        <OwnerOrAbove ownerName={t.ownerName} what="working hours" />, can enter them.
      </BlockingNote>,
      close('OK', 'primary'),
    )
  }
  if (kind !== 'leave') {
    return sheet(
      <FootPlace value={footPlace}>
        {kind === 'shorter' && <p className="field-note">{SHORTER_DAY_HINT}</p>}
        {renderHours?.(kind, onClose)}
      </FootPlace>,
      <>
        {close('Close')}
        <div ref={setFootPlace} className={styles.footPlace} />
      </>,
    )
  }
  // Waits for the kinds to be known. An empty list while loading would otherwise claim that the
  // company has none. That body closes without parking, as it has no fields to keep.
  return sheet(
    ask.typesKnown && t.liveTypes.length === 0 ? (
      <NoLeaveTypes t={t} ask={ask} onLeave={onClose} onReturn={onSettingsReturn} />
    ) : (
      <AskFields t={t} ask={ask} onLeave={parkAndClose} onReturn={onSettingsReturn} />
    ),
    <>
      <p className="field-note">{ask.route}</p>
      {close('Cancel')}
      <Button type="button" variant="primary" unavailable={!ask.canSend} onClick={() => ask.send(onSend)}>
        {ask.sending ? 'Sending…' : 'Send request'}
      </Button>
    </>,
  )
}

/** The sheet as a calendar shows it: with the kinds that move hours, and connected to the server. */
export function AskSheetHost({ community, t, ask }: { community: CommunityRecord; t: MyTime; ask: AskSheet }) {
  const requestLeave = useTimeApi((api) => api.requestLeave)
  // Keying the hours form by kind gives a fresh one when the member switches between a shorter day
  // and a swap, so entries for one don’t carry into the other.
  return (
    <AskLeaveSheet
      {...ask.start}
      t={t}
      onSend={(leave) => requestLeave(community.id, leave)}
      onClose={ask.close}
      onPark={ask.park}
      onSettingsReturn={ask.reopen}
      renderHours={(kind, onDone) => (
        <CommunityHoursSection
          key={kind}
          variant="panel"
          community={community}
          selfId={t.actor.userId}
          startDay={ask.start?.initialFrom}
          shorter={kind === 'shorter'}
          onDone={onDone}
        />
      )}
    />
  )
}
