import { useId } from 'react'
import { type PermLabel, permKeyFor } from '../../../../shared/communities/permission-labels.ts'
import { hasPerm } from '../../../../shared/permissions.ts'
import { type ChannelOverrideEditorModel, inheritReadout, triStateOf } from '../../../domains/communities/index.ts'
import { SettingsChip, SettingsRow, SettingsTriState } from '../../../ground/ui/rows/index.ts'
import styles from './ChannelPermissionsEditor.module.css'
import { TaggedLabel } from './notes.tsx'

export function PermRow({ perm, ed }: { perm: PermLabel; ed: ChannelOverrideEditorModel }) {
  const { bit, label, description } = perm
  const { role, loaded, editable } = ed
  const hintId = useId()
  const state = triStateOf(ed.draft, bit)
  const grantable = hasPerm(ed.grantable, bit)
  const locked = !loaded || !editable || !grantable
  const readout = role && loaded && state === 'inherit' && inheritReadout(bit, { ...ed, role })

  return (
    <SettingsRow
      id={`channelPerms.${permKeyFor(bit)}`}
      disabled={locked}
      label={
        <TaggedLabel label={label}>
          {editable && !grantable && <SettingsChip>can’t grant</SettingsChip>}{' '}
          {hasPerm(ed.switchedOff, bit) && <SettingsChip tone="warn">switched off</SettingsChip>}
        </TaggedLabel>
      }
      hintId={hintId}
      hint={
        <>
          {description}{' '}
          <span className={styles.readout} data-allowed={readout ? readout.allowed : undefined}>
            {readout && `Inherit: ${readout.text}.`}
          </span>
        </>
      }
      control={
        <SettingsTriState
          value={state}
          onChange={(picked) => ed.setBit(bit, picked)}
          disabled={locked}
          ariaLabel={label}
          ariaDescribedBy={hintId}
        />
      }
    />
  )
}
