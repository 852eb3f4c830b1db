import { BOT_PERM_META } from '../../../../shared/communities/permission-labels.ts'
import { hasPerm } from '../../../../shared/permissions.ts'
import { SettingsNestedRow } from '../../../ground/ui/rows/index.ts'
import styles from './bots.module.css'

interface PermChecksProps {
  mask: number
  editable: boolean
  /** Tells the switches of several bots apart for screen readers. */
  botName?: string
  onToggle(bit: number, on: boolean): void
}

export function PermChecks({ mask, editable, botName, onToggle }: PermChecksProps) {
  return (
    <div className={styles.checks}>
      {BOT_PERM_META.map(({ bit, label, description }) => (
        <SettingsNestedRow
          key={bit}
          label={label}
          hint={description}
          ariaLabel={botName && `${label} for ${botName}`}
          checked={hasPerm(mask, bit)}
          disabled={!editable}
          onChange={(on) => onToggle(bit, on)}
        />
      ))}
    </div>
  )
}
