import { useEffect } from 'react'
import type { ClearMyMarks } from '../../../domains/time/index.ts'
import { Button, StatusLine } from '../../../ground/ui/controls/index.ts'
import { useConfirm } from '../../../ground/ui/feedback/index.ts'
import styles from './places.module.css'

const WORK_PAUSED_TEXT =
  'Switched off in this company. Anything you marked is kept, hidden, until it is switched back on.'

const CLEAR_MARKS_CONFIRM = {
  title: 'Clear where you work?',
  body: 'Every day you marked — home, an office or somewhere else — is removed, and so is your usual week. Nobody else is affected.',
  confirmLabel: 'Clear my marks',
  cancelLabel: 'Keep them',
}

export function WorkPausedNote({ clear: { busy, authed, outcome, shown, begin } }: { clear: ClearMyMarks }) {
  const confirm = useConfirm()
  useEffect(() => {
    shown.current = true
    return () => {
      shown.current = false
    }
  }, [shown])

  return (
    <div className={styles.paused}>
      <b>Where people work</b>
      <p className="field-note">{WORK_PAUSED_TEXT}</p>
      <StatusLine tone={outcome?.cleared ? 'ok' : 'error'}>{outcome?.text}</StatusLine>
      <Button
        type="button"
        variant="ghost"
        className="small"
        unavailable={busy || !authed}
        loading={busy}
        onClick={async () => (await confirm(CLEAR_MARKS_CONFIRM)) && begin()}
      >
        {busy ? 'Clearing…' : 'Clear my marks'}
      </Button>
    </div>
  )
}
