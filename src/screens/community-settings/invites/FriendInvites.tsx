import Check from 'lucide-react/icons/check'
import CircleAlert from 'lucide-react/icons/circle-alert'
import CloudOff from 'lucide-react/icons/cloud-off'
import Send from 'lucide-react/icons/send'
import { useState } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import type { CommunityInviteLink, FriendRecord } from '../../../../shared/frames/index.ts'
import { useInvite } from '../../../domains/communities/index.ts'
import { DmsContext, useDmsApi } from '../../../domains/dms/index.ts'
import { useFriendsApi } from '../../../domains/friends/index.ts'
import { findPending, isSent, type PendingDm } from '../../../ground/chat/pending.ts'
import { dmFailureLabel } from '../../../ground/chat/send-failures.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useDomain } from '../../../ground/gateway/slice.ts'
import { WAITS_OFFLINE } from '../../../ground/gateway/use-waiting-for-connection.ts'
import type { ByKey } from '../../../ground/state/records.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { Avatar, resolveAvatarGrad } from '../../../ground/ui/identity/index.ts'
import { LongList, SettingsListItem, SettingsNote } from '../../../ground/ui/rows/index.ts'
import styles from './CommunityInvitesSection.module.css'
import { linkOf, newestUsableLink, PREPARING } from './links.ts'

const NO_LINK = 'No invite link yet — use “Create link” first'

const idOf = ({ userId }: FriendRecord) => userId

export function FriendInvites({ links, preparing }: { links: readonly CommunityInviteLink[]; preparing: boolean }) {
  const { inviteBase } = useInvite()
  const friends = useFriendsApi((api) => api.friends)
  const dms = useDomain(DmsContext)
  /** The friends invited from here, each with the nonce of the message. */
  const [invited, setInvited] = useState<ByKey<string | undefined>>({})
  if (friends.length === 0) return <SettingsNote>Add friends and you can invite them here.</SettingsNote>

  const invite = (userId: string) => {
    // The link may have expired since the last draw: then this only draws the buttons again, disabled.
    const link = newestUsableLink(links, Date.now())
    if (!link) return setInvited({ ...invited })
    dms.get().sendDm(userId, linkOf(inviteBase, link.code))
    setInvited({ ...invited, [userId]: dms.get().pendingDms[userId]?.at(-1)?.nonce })
  }
  const whyNoLink = preparing ? PREPARING : NO_LINK
  const blocked = newestUsableLink(links, Date.now()) ? undefined : whyNoLink

  return (
    <LongList label="Friends to invite" className={styles.friends} rows={friends} keyOf={idOf}>
      {({ userId, displayName, avatarUrl, avatarAccent }) => (
        <SettingsListItem
          as="div"
          lead={
            <Avatar
              name={displayName}
              size={32}
              avatarUrl={avatarUrl}
              accent={resolveAvatarGrad(avatarAccent, userId)}
            />
          }
          title={<span className="cut">{displayName}</span>}
          actions={
            <InviteButton
              name={displayName}
              userId={userId}
              invited={userId in invited}
              nonce={invited[userId]}
              blocked={blocked}
              onInvite={() => invite(userId)}
            />
          }
        />
      )}
    </LongList>
  )
}

interface InviteButtonProps {
  name: string
  userId: string
  invited: boolean
  /** Of the message with the invite. None with a server that confirms no sends. */
  nonce: string | undefined
  /** Why nobody can be invited right now. */
  blocked: string | undefined
  onInvite(): void
}

function InviteButton({ userId, invited, nonce, blocked, onInvite, ...props }: InviteButtonProps) {
  const row = useDmsApi((api) => findPending(api.pendingDms, userId, nonce))
  const online = useConnectionApi((connection) => connection.authed)
  const name = isolate(props.name)
  const [Icon, label, title] = invited
    ? whatBecameOf(row, online, name)
    : ([Send, 'Invite', blocked ?? `Send an invite to ${name}`] as const)
  return (
    <Button
      variant="ghost"
      className="small"
      unavailable={invited || blocked !== undefined}
      title={title}
      onClick={onInvite}
    >
      <Icon className="icon" aria-hidden /> {label}
    </Button>
  )
}

/** `row`: the message, for as long as the server hasn't taken it. */
function whatBecameOf(row: PendingDm | undefined, online: boolean, name: string) {
  if (!row || isSent(row)) return [Check, 'Sent', `Invite sent to ${name}`] as const
  if (row.failed) return [CircleAlert, 'Not sent', dmFailureLabel(row.failed)] as const
  if (online) return [Send, 'Sending…', `Sending an invite to ${name}`] as const
  return [CloudOff, 'Waiting…', WAITS_OFFLINE] as const
}
