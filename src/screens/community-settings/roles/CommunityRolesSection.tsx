/*
 * Lays out the roles pane as a rail of roles beside an editor, and owns the dialog opened from it.
 * The role editor model is created once here and handed to the rail, the narrow bar and the
 * editor, so they share one selection and one draft. The dialog state holds ids only; the records
 * are looked up again on each render.
 */
import { useRef, useState } from 'react'
import { type CommunityRecord, useMemberRoleQueue, useRoleEditor } from '../../../domains/communities/index.ts'
import { SettingsMasterDetail } from '../../../ground/ui/rows/index.ts'
import { ChannelPermissionsEditor } from '../overrides/ChannelPermissionsEditor.tsx'
import { LiveWarning } from '../overrides/notes.tsx'
import { RoleEditor } from './RoleEditor.tsx'
import { RoleName } from './RoleMarks.tsx'
import { RoleMembersModal } from './RoleMembersModal.tsx'
import { RoleNarrowBar, RoleRail } from './RoleRail.tsx'
import { useFocusAfterChannelEditor, useFocusFollowsView } from './use-pane-focus.ts'

interface CommunityRolesSectionProps {
  community: CommunityRecord
  selfId: string
  /** The settings page shows search results in this pane's place. */
  suspended: boolean
}

/** Without a channel it is the role's members dialog. */
type Dialog = { roleId: string; channelId?: string }

export function CommunityRolesSection({ community, selfId, suspended }: CommunityRolesSectionProps) {
  const ed = useRoleEditor(community, selfId, suspended)
  // Held here, so that changes go on after the members dialog has closed.
  const queue = useMemberRoleQueue(community.id, ed.roster, community.roles)
  const pane = useRef<HTMLDivElement>(null)

  const [dialog, setDialog] = useState<Dialog | null>(null)
  // Looked up in the current community, so a rename shows in the open editor and a deleted channel
  // yields undefined.
  const channel = community.channels.find(({ id }) => id === dialog?.channelId)
  // A dialog with a channelId never resolves to a role here, so the members dialog and the channel
  // editor can't both be open.
  const role = dialog?.channelId ? undefined : ed.ladder.find(({ id }) => id === dialog?.roleId)
  // Closes a dialog whose channel or role has gone. Setting state during render makes React render
  // again at once, and since dialog is then null the condition can't repeat.
  if (dialog && !channel && !role) setDialog(null)

  useFocusFollowsView(pane, ed.view)
  useFocusAfterChannelEditor(pane, channel !== undefined)

  // Called without an argument it opens the members dialog. A role that is still being created has
  // no selectedRole, so nothing opens.
  function openDialog(channelId?: string) {
    if (!ed.selectedRole) return
    ed.pin()
    setDialog({ roleId: ed.selected, channelId })
  }
  const shared = { community, selfId, onClose: () => setDialog(null) }

  // The channel editor's key joins the channel and role ids, so a change of either mounts a new
  // editor that starts from its own initialRoleId.
  return (
    <div ref={pane}>
      <SettingsMasterDetail
        masterId="community.roleList"
        view={ed.view}
        bar={<RoleNarrowBar ed={ed} />}
        master={<RoleRail ed={ed} />}
        detail={
          ed.lostRole ? (
            <LiveWarning>
              <RoleName name={ed.lostRole.name} /> was deleted. Pick a role.
            </LiveWarning>
          ) : (
            <RoleEditor ed={ed} onManageMembers={() => openDialog()} onEditChannel={openDialog} />
          )
        }
      />
      <div role="status" className="sr">
        {ed.moveNote}
      </div>
      {role && <RoleMembersModal {...shared} role={role} roster={ed.roster} queue={queue} />}
      {channel && (
        <ChannelPermissionsEditor
          key={`${channel.id} ${dialog?.roleId}`}
          {...shared}
          channel={channel}
          initialRoleId={dialog?.roleId}
        />
      )}
    </div>
  )
}
