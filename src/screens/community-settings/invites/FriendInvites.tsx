import Check from 'lucide-react/icons/check'
import Send from 'lucide-react/icons/send'
import { useState } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import type { CommunityInviteLink } from '../../../../shared/frames/index.ts'
import { useInvite } from '../../../domains/communities/index.ts'
import { useDmsApi } from '../../../domains/dms/index.ts'
import { useFriendsApi } from '../../../domains/friends/index.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { Avatar, resolveAvatarGrad } from '../../../ground/ui/identity/index.ts'
import { SettingsList, SettingsListItem, SettingsNote } from '../../../ground/ui/rows/index.ts'
import styles from './CommunityInvitesSection.module.css'
import { linkOf, newestUsableLink, PREPARING } from './links.ts'

const NO_LINK = 'No invite link yet — use “Create link” first'

export function FriendInvites({ links, preparing }: { links: readonly CommunityInviteLink[]; preparing: boolean }) {
  const { inviteBase } = useInvite()
  const friends = useFriendsApi((api) => api.friends)
  const sendDm = useDmsApi((api) => api.sendDm)
  const [invited, setInvited] = useState<readonly string[]>([])
  if (friends.length === 0) return <SettingsNote>Add friends and you can invite them here.</SettingsNote>

  const invite = (userId: string) => {
    // The link may have expired since the last draw: then this only draws the buttons again, disabled.
    const link = newestUsableLink(links, Date.now())
    if (link) sendDm(userId, linkOf(inviteBase, link.code))
    setInvited(link ? [...invited, userId] : [...invited])
  }
  const whyNoLink = preparing ? PREPARING : NO_LINK
  const blocked = newestUsableLink(links, Date.now()) ? undefined : whyNoLink

  return (
    <SettingsList label="Friends to invite" className={styles.friends}>
      {friends.map(({ userId, displayName, avatarAccent }) => (
        <SettingsListItem
          key={userId}
          lead={<Avatar name={displayName} size={32} accent={resolveAvatarGrad(avatarAccent, userId)} />}
          title={<span className="cut">{displayName}</span>}
          actions={
            <InviteButton
              name={displayName}
              sent={invited.includes(userId)}
              blocked={blocked}
              onInvite={() => invite(userId)}
            />
          }
        />
      ))}
    </SettingsList>
  )
}

interface InviteButtonProps {
  name: string
  sent: boolean
  /** Why nobody can be invited right now. */
  blocked?: string
  onInvite(): void
}

function InviteButton({ name, sent, blocked, onInvite }: InviteButtonProps) {
  const Icon = sent ? Check : Send
  return (
    <Button
      variant="ghost"
      className="small"
      unavailable={sent || blocked !== undefined}
      title={blocked ?? `${sent ? 'Invite sent to' : 'Send an invite to'} ${isolate(name)}`}
      onClick={onInvite}
    >
      <Icon className="icon" aria-hidden /> {sent ? 'Sent' : 'Invite'}
    </Button>
  )
}
