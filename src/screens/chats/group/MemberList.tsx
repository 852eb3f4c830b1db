import { isolate } from '../../../../shared/bidi.ts'
import { AI_POSTS_HINT, AI_POSTS_LABEL } from '../../../domains/ai/index.ts'
import type { GroupMember } from '../../../domains/groups/index.ts'
import { classNames, Toggle } from '../../../ground/ui/controls/index.ts'
import {
  Avatar,
  customStatusLabel,
  isPresent,
  presenceSubLabel,
  resolveAvatarGrad,
  useActiveStatus,
} from '../../../ground/ui/identity/index.ts'
import styles from './group.module.css'
import { memberCountLabel } from './labels.ts'
import type { GroupThreadProps } from './types.ts'

interface MemberListProps extends Pick<GroupThreadProps, 'group' | 'selfId' | 'presenceLive' | 'aiPosts'> {
  onOpen(member: GroupMember): void
}

function sectionsOf(members: readonly GroupMember[], presenceLive: boolean) {
  const sorted = members.toSorted((a, b) => a.displayName.localeCompare(b.displayName))
  if (!presenceLive) return [{ title: '', members: sorted }]
  return [
    { title: 'Online', members: sorted.filter(({ status }) => isPresent(status)) },
    { title: 'Offline', members: sorted.filter(({ status }) => !isPresent(status)) },
  ].filter((section) => section.members.length > 0)
}

export function MemberList(props: MemberListProps) {
  const { group, presenceLive, aiPosts } = props
  return (
    <>
      <h3 className={styles.count}>{memberCountLabel(group.members, presenceLive)}</h3>
      <div className={styles.list}>
        {sectionsOf(group.members, presenceLive).map(({ title, members }) => (
          <div key={title}>
            {title && <h4 className="list-head">{`${title} — ${members.length}`}</h4>}
            {members.map((member) => (
              <MemberRow key={member.userId} {...props} member={member} />
            ))}
          </div>
        ))}
      </div>
      {aiPosts && <AiPosts {...aiPosts} />}
    </>
  )
}

function MemberRow({ member, selfId, presenceLive, onOpen }: MemberListProps & { member: GroupMember }) {
  const { userId, displayName, status } = member
  const words = customStatusLabel(useActiveStatus(presenceLive ? member.customStatus : undefined))
  const spoken = [displayName, presenceLive && presenceSubLabel(status, member.lastSeen), words].filter(Boolean)
  const profile = `${isolate(displayName)}'s profile`
  return (
    <button
      type="button"
      className={classNames('row', presenceLive && !isPresent(status) && 'dim')}
      aria-label={`${spoken.join(', ')}. View profile`}
      title={words ? `${isolate(words)} — view ${profile}` : `View ${profile}`}
      onClick={() => onOpen(member)}
    >
      <Avatar
        size={28}
        name={displayName}
        avatarUrl={member.avatarUrl}
        accent={resolveAvatarGrad(member.avatarAccent, userId)}
        status={presenceLive ? status : undefined}
      />
      <span className="lines">
        <span className="line">
          <span className="name cut">{displayName}</span>
          {member.role === 'owner' && <span className="tag">Owner</span>}
          {userId === selfId && <span className="you">You</span>}
        </span>
        {words && <span className="sub cut">{words}</span>}
      </span>
    </button>
  )
}

function AiPosts({ on, onChange }: NonNullable<GroupThreadProps['aiPosts']>) {
  if (!onChange) return on && <p className={styles.ai}>Members’ AIs may post here, with an AI tag.</p>
  return (
    <div className={styles.ai}>
      <Toggle strong checked={on} onChange={onChange}>
        {AI_POSTS_LABEL}
      </Toggle>
      {AI_POSTS_HINT}
    </div>
  )
}
