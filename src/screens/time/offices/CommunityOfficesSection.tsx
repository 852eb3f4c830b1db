import { useState } from 'react'
import { MAX_WORK_OFFICES_PER_COMMUNITY } from '../../../../shared/time/limits.ts'
import type { WorkOffice } from '../../../../shared/time/work-location.ts'
import type { CommunityRecord } from '../../../domains/communities/index.ts'
import { useWorkLocationsApi } from '../../../domains/time/index.ts'
import { useAsking } from '../../../ground/gateway/reask.ts'
import { SettingsRow, SettingsSection } from '../../../ground/ui/rows/index.ts'
import {
  ErrorLine,
  Note,
  PaneOfflineNote,
  RowAction,
  RowLine,
  Rows,
  Stack,
  useConfirmDelete,
  useInlineEditorFocus,
} from '../common/index.ts'
import { OfficeForm, useOfficeWrite } from './OfficeForm.tsx'

const SWITCHED_OFF =
  'Where people work is switched off for this company. You can still set up its office places, ready for when it is switched on.'

export function CommunityOfficesSection({ community }: { community: CommunityRecord }) {
  return (
    <>
      <PaneOfflineNote />
      <SettingsSection title="Where people work" hint={community.workLocationsOff && SWITCHED_OFF}>
        <SettingsRow
          wide
          id="community.workOffices"
          label="Offices"
          hint="The offices someone can pick when they mark a day at an office. A time zone lets colleagues see the time there."
          control={<OfficeList communityId={community.id} />}
        />
      </SettingsSection>
    </>
  )
}

/** A held list is read again too, since a change during an outage is never pushed. */
function useOffices(communityId: string) {
  const offices = useWorkLocationsApi((api) => api.workOffices[communityId])
  const request = useWorkLocationsApi((api) => api.requestWorkOffices)
  useAsking(communityId, () => request(communityId), !offices)
  return offices
}

function OfficeList({ communityId }: { communityId: string }) {
  const offices = useOffices(communityId)
  return (
    <Stack>
      {!offices && <Note>Loading the office places…</Note>}
      {offices?.length === 0 && <Note>No office places yet — a day at the office reads as "Office".</Note>}
      {offices && offices.length > 0 && (
        <Rows label="Offices">
          {offices.map((office) => (
            <OfficeRow key={office.id} communityId={communityId} office={office} />
          ))}
        </Rows>
      )}
      {offices &&
        (offices.length < MAX_WORK_OFFICES_PER_COMMUNITY ? (
          <OfficeForm communityId={communityId} />
        ) : (
          <Note>A company can have at most {MAX_WORK_OFFICES_PER_COMMUNITY} office places.</Note>
        ))}
    </Stack>
  )
}

function OfficeRow({ communityId, office }: { communityId: string; office: WorkOffice }) {
  const deleteOffice = useWorkLocationsApi((api) => api.deleteWorkOffice)
  const write = useOfficeWrite(communityId)
  const [renaming, setRenaming] = useState(false)
  const { triggerRef, fieldRef } = useInlineEditorFocus(renaming)

  const remove = useConfirmDelete(
    office.name,
    { body: 'Days someone marked at this office stay marked, as "Office".', cancelLabel: 'Keep it' },
    () => write.start('work-office-delete', (nonce) => deleteOffice(communityId, office.id, nonce)),
  )

  return (
    <li>
      {renaming ? (
        <OfficeForm {...{ communityId, office, fieldRef }} onClose={() => setRenaming(false)} />
      ) : (
        <RowLine title={<bdi>{office.name}</bdi>} meta={office.zone ?? 'No time zone'}>
          <RowAction
            ref={triggerRef}
            aria-label={`Rename ${office.name}`}
            unavailable={write.busy}
            onClick={() => setRenaming(true)}
          >
            Rename
          </RowAction>
          <RowAction
            variant="ghost-danger"
            aria-label={`Delete ${office.name}`}
            unavailable={write.busy}
            onClick={remove}
          >
            {write.busy ? 'Deleting…' : 'Delete'}
          </RowAction>
        </RowLine>
      )}
      <ErrorLine>{write.error}</ErrorLine>
    </li>
  )
}
