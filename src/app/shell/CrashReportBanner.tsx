import type { Diagnostics } from '../../domains/diagnostics/index.ts'
import { Banner, Button } from '../../ground/ui/controls/index.ts'

export function CrashReportBanner({ diagnostics, onDismiss }: { diagnostics: Diagnostics; onDismiss(): void }) {
  const { pending, uploading, lastResult, sendAll } = diagnostics
  const actions = (
    <>
      <Button type="button" className="small" loading={uploading} unavailable={uploading} onClick={sendAll}>
        {uploading ? 'Sending…' : 'Send report'}
      </Button>
      <Button type="button" variant="ghost" className="small" disabled={uploading} onClick={onDismiss}>
        Dismiss
      </Button>
    </>
  )
  return (
    <Banner tone="warn" actions={actions}>
      Palvorin ran into a problem{pending > 1 && ` (${pending} reports)`}. Send a diagnostic report to your server to
      help fix it?
      {lastResult === 'error' && <b> Sending didn’t work — try again later.</b>}
    </Banner>
  )
}
