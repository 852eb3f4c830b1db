/*
 * Holds the small marks that the role components share, and the prop type that hands them the
 * editor model. Colours go through `resolveRoleColor` here, so callers pass the stored value as it
 * is.
 */
import ShieldAlert from 'lucide-react/icons/shield-alert'
import { resolveRoleColor } from '../../../../shared/communities/role-colors.ts'
import { ordinal, type RoleEditorModel } from '../../../domains/communities/index.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import styles from './RoleMarks.module.css'

export interface WithModel {
  ed: RoleEditorModel
}

export function RoleDot({ color }: { color: string | undefined }) {
  return <span className={styles.dot} style={{ background: resolveRoleColor(color) }} />
}

export function RoleName({ name, color, className }: { name: string; color?: string; className?: string }) {
  return (
    <span className={classNames('cut', className)} style={{ color: resolveRoleColor(color) }}>
      {name}
    </span>
  )
}

export const WarningShield = () => <ShieldAlert className={`icon xs ${styles.shield}`} aria-hidden />

/** The selected role's place, such as "2nd of 5"; empty when it isn't on the ladder. */
export function ladderPlace({ ladder, selected }: RoleEditorModel): string {
  // `findIndex` counts from 0 and places count from 1: index 1 in a ladder of 5 gives "2nd of 5".
  // A role that is still being created has no entry, so it gives -1 and an empty string.
  const at = ladder.findIndex(({ id }) => id === selected)
  return at < 0 ? '' : `${ordinal(at + 1)} of ${ladder.length}`
}
