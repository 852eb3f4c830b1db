import LogOut from 'lucide-react/icons/log-out'
import UserPlus from 'lucide-react/icons/user-plus'
import Users from 'lucide-react/icons/users'
import X from 'lucide-react/icons/x'
import { useId, useState } from 'react'
import type { GroupMember } from '../../../domains/groups/index.ts'
import { IconButton } from '../../../ground/ui/controls/index.ts'
import { Avatar, resolveAvatarGrad } from '../../../ground/ui/identity/index.ts'
import { Popover, popoverTriggerAria } from '../../../ground/ui/overlay/index.ts'
import { useProfileViewer } from '../../../widgets/people/index.ts'
import { ThreadHeader, type ThreadScaffold } from '../../../widgets/thread/index.ts'
import { CallButton } from '../frame/CallButton.tsx'
import { ChatTools } from '../frame/ChatTools.tsx'
import { IdentityButton } from '../frame/IdentityButton.tsx'
import styles from './group.module.css'
import { groupCallButtonLabel, memberCountLabel } from './labels.ts'
import { MemberList } from './MemberList.tsx'
import type { GroupThreadProps } from './types.ts'

const STACKED_FACES = 3

interface GroupHeaderProps extends GroupThreadProps {
  t: ThreadScaffold
  label: string
  typingText: string
  callOn: boolean
}

export function GroupHeader(props: GroupHeaderProps) {
  const { group, label, callOn, onJoinCall, onAddPeople, onLeave, onClose } = props
  return (
    <ThreadHeader>
      <MembersButton {...props} />
      <ChatTools {...props} muteId={group.id} muteLabel={label} />
      {onJoinCall && <CallButton joins={callOn} label={groupCallButtonLabel(label, callOn)} onClick={onJoinCall} />}
      {onAddPeople && (
        <IconButton icon={UserPlus} label="Add people to this group" title="Add people" onClick={() => onAddPeople()} />
      )}
      {onLeave && <IconButton icon={LogOut} label="Leave this group" title="Leave group" onClick={() => onLeave()} />}
      {onClose && <IconButton icon={X} label="Close conversation" title="Close" onClick={() => onClose()} />}
    </ThreadHeader>
  )
}

function MembersButton(props: GroupHeaderProps) {
  const { group, label, presenceLive } = props
  const id = useId()
  const [open, setOpen] = useState<{ anchor: Element; byKeyboard: boolean } | null>(null)
  const { openProfile } = useProfileViewer()

  function showProfile(member: GroupMember) {
    const target = { ...member, onReturn: () => setOpen(open) }
    setOpen(null)
    openProfile(target)
  }

  return (
    <>
      <IdentityButton
        {...popoverTriggerAria(id, open !== null)}
        title="View members"
        onClick={({ currentTarget, detail }) =>
          setOpen(open ? null : { anchor: currentTarget, byKeyboard: detail === 0 })
        }
        picture={<Faces members={group.members.slice(0, STACKED_FACES)} />}
        name={<span className="cut">{label}</span>}
        typing={props.typingText}
      >
        <Users className={styles.countIcon} aria-hidden />
        <span className="cut">{memberCountLabel(group.members, presenceLive)}</span>
      </IdentityButton>
      <Popover
        id={id}
        anchor={open?.anchor}
        onClose={() => setOpen(null)}
        placement="bottom-start"
        gap={6}
        autoFocus={open?.byKeyboard}
        className={styles.members}
        aria-label={`Members of ${label}`}
      >
        <MemberList {...props} onOpen={showProfile} />
      </Popover>
    </>
  )
}

const Faces = ({ members }: { members: readonly GroupMember[] }) => (
  <span className={styles.faces} aria-hidden>
    {members.map(({ userId, displayName, avatarUrl, avatarAccent }) => (
      <Avatar
        key={userId}
        size={28}
        name={displayName}
        avatarUrl={avatarUrl}
        accent={resolveAvatarGrad(avatarAccent, userId)}
      />
    ))}
  </span>
)
