import type { WhereIWork } from '../../../domains/time/index.ts'
import { Button, StatusLine } from '../../../ground/ui/controls/index.ts'
import { Actions, ErrorLine } from '../common/index.ts'
import { WarningLine } from '../member/notes.tsx'

interface FormFootProps {
  form: Pick<WhereIWork, 'flight' | 'limitWarning' | 'status' | 'idle' | 'blocked' | 'clearBlocked' | 'save' | 'clear'>
  clearLabel: string
  saveTitle?: string | null
}

/** The lines and the two buttons that end both forms of where someone works. */
export function FormFoot({ form, clearLabel, saveTitle }: FormFootProps) {
  const { flight, idle, blocked, clearBlocked } = form
  return (
    <>
      <ErrorLine>{flight.error}</ErrorLine>
      <WarningLine text={form.limitWarning} />
      <StatusLine>{form.status}</StatusLine>
      <Actions>
        <Button
          type="button"
          variant="ghost"
          unavailable={!idle || clearBlocked !== null}
          title={clearBlocked ?? undefined}
          onClick={form.clear}
        >
          {clearLabel}
        </Button>
        <Button
          type="button"
          variant="primary"
          unavailable={!idle || blocked !== null}
          loading={flight.busy}
          title={saveTitle ?? undefined}
          onClick={form.save}
        >
          {flight.busy ? 'Saving…' : 'Save'}
        </Button>
      </Actions>
    </>
  )
}
