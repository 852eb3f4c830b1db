/*
 * Lays out the editing pane for the role that is selected in the `ed` model. The heading, basics,
 * permission rows, channel access and save bar share that one model, so no draft is kept here. The
 * id of the filter field is made at this level because two siblings need it: the list puts it on
 * the search field, and the "no match" note uses it to send the focus back there.
 */
import { Fragment, type ReactNode, useId } from 'react'
import type { RoleEditorModel } from '../../../domains/communities/index.ts'
import { FocusKeeper } from '../../../ground/ui/overlay/index.ts'
import { LiveWarning } from '../overrides/notes.tsx'
import { RoleBasics } from './RoleBasics.tsx'
import { RoleChannelAccess } from './RoleChannelAccess.tsx'
import styles from './RoleEditor.module.css'
import { RoleHeading } from './RoleHeading.tsx'
import type { WithModel } from './RoleMarks.tsx'
import { NoPermissionMatches, RolePermissionList } from './RolePermissionList.tsx'
import { RoleSaveBar } from './RoleSaveBar.tsx'

const READ_ONLY = 'This role ranks at or above your own, so you can see it but not change it.'
const EVERYONE_READ_ONLY = (
  <>
    <b>@everyone</b> is what every member gets. Only someone with a role above it can change it.
  </>
)
const MERGED =
  'Someone else changed this role while you had it open. Your edits are kept on top of theirs — check it over before you save.'

interface RoleEditorProps extends WithModel {
  onManageMembers(): void
  onEditChannel(channelId: string): void
}

export function RoleEditor({ ed, onManageMembers, onEditChannel }: RoleEditorProps) {
  const filterId = useId()
  return (
    <FocusKeeper className={styles.editor}>
      <RoleHeading ed={ed} />
      <LiveWarning>{headNote(ed)}</LiveWarning>
      {/* A key on its way to one role must not change the one that is shown next. */}
      <Fragment key={ed.selected}>
        <RoleBasics ed={ed} onManageMembers={onManageMembers} />
        <RolePermissionList ed={ed} filterId={filterId} />
      </Fragment>
      <RoleChannelAccess ed={ed} onEditChannel={onEditChannel} />
      {!ed.anyShown && <NoPermissionMatches ed={ed} filterId={filterId} />}
      <RoleSaveBar ed={ed} />
    </FocusKeeper>
  )
}

/**
 * Being read-only outranks a merge: someone who can't edit has no edits to check over. With
 * neither, the result is `false`, so the warning stays mounted but has nothing to show.
 */
function headNote({ editable, isEveryone, merged }: RoleEditorModel): ReactNode {
  if (!editable) return isEveryone ? EVERYONE_READ_ONLY : READ_ONLY
  return merged && MERGED
}
