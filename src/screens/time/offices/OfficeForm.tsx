import type { Ref } from 'react'
import { MAX_WORK_OFFICE_NAME_LEN } from '../../../../shared/time/limits.ts'
import type { WorkOffice } from '../../../../shared/time/work-location.ts'
import { useNonceWrite } from '../../../domains/communities/index.ts'
import { useWorkLocationsApi } from '../../../domains/time/index.ts'
import { useEdits } from '../../../ground/state/edits.ts'
import { Button, Field } from '../../../ground/ui/controls/index.ts'
import { ErrorLine, FieldLine, InlineEditor, onEnter, useOnline } from '../common/index.ts'
import { ZoneField } from '../places/ZoneField.tsx'

export function useOfficeWrite(communityId: string, onApplied?: () => void) {
  const applied = useWorkLocationsApi((api) => api.workOfficeApplied[communityId])
  const request = useWorkLocationsApi((api) => api.requestWorkOffices)
  return useNonceWrite({ applied, onApplied, onTimeout: () => request(communityId) })
}

interface OfficeFormProps {
  communityId: string
  /** Without one the form adds offices, and stays for the next. */
  office?: WorkOffice
  fieldRef?: Ref<HTMLInputElement>
  onClose?(): void
}

export function OfficeForm({ communityId, office, fieldRef, onClose }: OfficeFormProps) {
  const setOffice = useWorkLocationsApi((api) => api.setWorkOffice)
  const online = useOnline()
  const stored = { name: office?.name ?? '', zone: office?.zone ?? '' }
  const { draft, edit, discard } = useEdits(stored, () => write.clearError())
  const write = useOfficeWrite(communityId, onClose ?? discard)
  const name = draft.name.trim()
  const blocked = !name || (name === stored.name && draft.zone === stored.zone) || write.busy || !online
  const label = office ? 'Save' : 'Add office'

  function save() {
    if (blocked) return
    const body = { officeId: office?.id, name, zone: draft.zone || null }
    write.start('work-office-set', (nonce) => setOffice(communityId, body, nonce))
  }

  return (
    <InlineEditor label={office ? `Rename ${office.name}` : 'Add an office'} onCancel={onClose}>
      <FieldLine>
        <Field
          ref={fieldRef}
          label={office ? 'Name' : 'New office'}
          placeholder="Rotterdam"
          maxLength={MAX_WORK_OFFICE_NAME_LEN}
          readOnly={write.busy}
          value={draft.name}
          onChange={({ target }) => edit({ name: target.value })}
          onKeyDown={onEnter(save)}
        />
        <ZoneField label="Time zone" zone={draft.zone} disabled={write.busy} onPick={(zone) => edit({ zone })} />
        {onClose && (
          <Button type="button" variant="ghost" onClick={onClose}>
            Cancel
          </Button>
        )}
        <Button type="button" variant="primary" unavailable={blocked} loading={write.busy} onClick={save}>
          {write.busy ? 'Saving…' : label}
        </Button>
      </FieldLine>
      <ErrorLine>{write.error}</ErrorLine>
    </InlineEditor>
  )
}
