/*
 * Shows the crash report settings: the automatic upload switch, the number of waiting reports, and
 * the buttons to send or discard them. The reports and their upload belong to the `diagnostics`
 * object passed in; the one thing kept here is whether to say thanks. `useThanks` works that out
 * by watching `uploading` fall from true to false.
 */
import { useEffect, useState } from 'react'
import type { Diagnostics } from '../../../../domains/diagnostics/index.ts'
import { Button } from '../../../../ground/ui/controls/index.ts'
import { SettingsNote, SettingsRow, SettingsSection } from '../../../../ground/ui/rows/index.ts'
import { HINTS } from '../../entries/hints.ts'
import type { PaneProps } from '../../page.ts'
import styles from './diagnostics.module.css'

const THANKS_MS = 4000

/**
 * Zero gets a sentence of its own; 1 gives "1 report" and 2 gives "2 reports".
 */
const pendingHint = (count: number) =>
  count > 0 ? `${count} report${count === 1 ? '' : 's'} ready to send.` : 'Nothing waiting to be sent.'

/** True for a while after an upload succeeded in front of the person. */
function useThanks({ uploading, lastResult }: Diagnostics): boolean {
  // Holds the `uploading` value last handled. It starts at the present one, so an "ok" left from
  // an earlier upload brings no thanks when the pane opens.
  const [seen, setSeen] = useState({ uploading, thanking: false })
  // Setting state while rendering makes React render again at once, and the comparison ends that,
  // since both values are then equal. The end of an upload with "ok" turns the thanks on; the
  // start of another turns them off.
  if (seen.uploading !== uploading) setSeen({ uploading, thanking: !uploading && lastResult === 'ok' })
  useEffect(() => {
    if (!seen.thanking) return
    // Writing `uploading: false` is right here because thanks are shown only while nothing
    // uploads. If an upload starts sooner, `thanking` turns false and the cleanup drops this
    // timer.
    const timer = setTimeout(() => setSeen({ uploading: false, thanking: false }), THANKS_MS)
    return () => clearTimeout(timer)
  }, [seen.thanking])
  return seen.thanking
}

export function DiagnosticsSettingsSection({ diagnostics }: Pick<PaneProps, 'diagnostics'>) {
  const { pending, uploading, refresh } = diagnostics
  const thanking = useThanks(diagnostics)
  // Holds back both sending and discarding, so reports can't be discarded from here in the middle
  // of an upload. The log folder stays reachable.
  const idle = pending === 0 || uploading
  // A report may have been saved since the start.
  useEffect(() => void refresh(), [refresh])

  return (
    <SettingsSection
      title="Crash reports"
      hint="Palvorin keeps local logs and saves a report if it crashes or freezes. Nothing is sent unless you choose to."
    >
      <SettingsRow
        id="diag.autoUpload"
        label="Automatically send crash reports"
        hint={HINTS['diag.autoUpload']}
        checked={diagnostics.autoUpload}
        onChange={diagnostics.setAutoUpload}
      />
      <SettingsRow
        id="diag.reports"
        label="Reports and logs"
        hint={pendingHint(pending)}
        wide
        control={
          <>
            <div className={styles.buttons}>
              <Button variant="ghost" unavailable={idle} loading={uploading} onClick={() => void diagnostics.sendAll()}>
                {uploading ? 'Sending…' : 'Send now'}
              </Button>
              <Button variant="ghost" unavailable={idle} onClick={() => void diagnostics.dismissAll()}>
                Discard
              </Button>
              <Button variant="ghost" onClick={diagnostics.openLogFolder}>
                Open log folder
              </Button>
            </div>
            <div className="live-region" aria-live="polite">
              {thanking && <SettingsNote tone="ok">Report sent — thank you!</SettingsNote>}
              {diagnostics.lastResult === 'error' && (
                <SettingsNote tone="warn">
                  Couldn’t reach the server. The report is kept and we’ll try again next time.
                </SettingsNote>
              )}
            </div>
          </>
        }
      />
    </SettingsSection>
  )
}
