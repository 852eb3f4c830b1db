/*
 * Shows an error note with a button to try again; it keeps no state, so the caller has to replace
 * it once a retry is under way.
 */
import RefreshCw from 'lucide-react/icons/refresh-cw'
import { Button } from '../../../../ground/ui/controls/index.ts'
import { SettingsNote } from '../../../../ground/ui/rows/index.ts'

export function TryAgain({ message, onRetry }: { message: string; onRetry(): void }) {
  const action = (
    <Button variant="ghost" className="small" onClick={onRetry}>
      <RefreshCw className="icon s" aria-hidden /> Try again
    </Button>
  )
  return (
    <SettingsNote tone="error" action={action}>
      {message}
    </SettingsNote>
  )
}
