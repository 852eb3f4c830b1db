/*
 * Turns the state of the editor model into the props of the shared save bar. Besides plain saving
 * there are three special cases: creating a role, confirming a save that costs the viewer a right,
 * and being asked about unsaved changes on the way to another role.
 */
import { isolate } from '../../../../shared/bidi.ts'
import { NEW_ROLE, type RoleEditorModel } from '../../../domains/communities/index.ts'
import { type SaveInterrupt, type SaveMessage, SettingsSaveBar } from '../../../ground/ui/rows/index.ts'
import type { WithModel } from './RoleMarks.tsx'

/**
 * The order of the two spreads matters, as the later one wins. While a loss is waiting to be
 * confirmed, its labels and message replace the others, and "Cancel" only calls off the
 * confirmation instead of discarding the draft.
 */
export function RoleSaveBar({ ed }: WithModel) {
  return (
    <SettingsSaveBar
      changes={ed.changes}
      saving={ed.saving}
      saved={ed.saved}
      blocked={blockedReason(ed)}
      interrupt={interruptOf(ed)}
      onSave={ed.save}
      onDiscard={ed.discard}
      {...(!ed.selectedRole && { saveLabel: 'Create role', message: { content: <b>New role</b> } })}
      {...(ed.lossArmed && {
        saveLabel: 'Save anyway',
        discardLabel: 'Cancel',
        onDiscard: ed.cancelArm,
        danger: {},
        message: lossWarning(ed),
      })}
    />
  )
}

/**
 * A pending creation comes first, so the bar says "Creating…" whatever the draft holds. A name of
 * nothing but spaces counts as missing.
 */
function blockedReason({ createPending, draft }: RoleEditorModel): string | undefined {
  if (createPending) return 'Creating…'
  return draft.name.trim() ? undefined : 'Name the role first'
}

function lossWarning({ selfLossText, losesThisPane }: RoleEditorModel): SaveMessage {
  const afterwards = losesThisPane ? ' You won’t be able to change roles from here afterwards.' : ''
  const rest = `away from you, and nothing else you hold gives it back.${afterwards}`
  return {
    tone: 'warn',
    content: (
      <>
        Saving takes <b>{selfLossText}</b> {rest}
      </>
    ),
    spoken: `Saving takes ${selfLossText} ${rest} Press Save anyway to confirm, or Cancel.`,
  }
}

/**
 * Names the role by its saved name, not by the draft: a Crew renamed to Deck but not saved is
 * still left as "Crew". `||` also covers an empty name and a target that is no longer in the list.
 */
function interruptOf(ed: RoleEditorModel): SaveInterrupt | undefined {
  const { pendingSwitch, selectedRole, roles } = ed
  if (!pendingSwitch) return undefined
  const leaving = selectedRole ? selectedRole.name || 'this role' : 'the new role'
  const target =
    pendingSwitch === NEW_ROLE ? 'a new role' : roles.find(({ id }) => id === pendingSwitch)?.name || 'that role'
  return {
    content: (
      <>
        Leave <b dir="auto">{leaving}</b> with unsaved changes?
      </>
    ),
    spoken: `Leave ${leaving} with unsaved changes? Keep editing, or discard them and open ${target}.`,
    onKeep: ed.keepEditing,
    proceedLabel: `Discard and open ${isolate(target)}`,
    onProceed: ed.discardAndOpen,
  }
}
