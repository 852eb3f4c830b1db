import { featureOff } from '../../../../shared/communities/features.ts'
import type { CommunityRecord } from '../../../domains/communities/index.ts'
import { SettingsNote, SettingsRow, SettingsSection } from '../../../ground/ui/rows/index.ts'
import styles from './CommunityInvitesSection.module.css'
import { CreateLinkRow } from './CreateLinkRow.tsx'
import { FriendInvites } from './FriendInvites.tsx'
import { LinkList } from './LinkList.tsx'
import { useInviteLinks } from './use-invite-links.ts'

const SWITCHED_OFF =
  'Invites are switched off in this community. Turn them back on under Overview › Features to invite anyone.'
const PAUSED =
  'Paused — nobody can join with these links while invites are switched off, and they work again the moment you switch invites back on. Revoke any you don’t want back.'

export function CommunityInvitesSection({ community }: { community: CommunityRecord }) {
  const paused = featureOff(community.disabledFeatures, 'invites')
  const { links, preparing } = useInviteLinks(community.id, paused)
  return (
    <>
      <SettingsSection title="Invite a friend">
        <SettingsRow
          id="community.inviteFriends"
          label="Send it to a friend"
          hint={
            <>
              They’ll get the invite as a message in their DMs and can join{' '}
              <b dir="auto" className={styles.name}>
                {community.name}
              </b>{' '}
              from there. Nobody is added without accepting.
            </>
          }
          wide
          control={
            paused ? <SettingsNote>{SWITCHED_OFF}</SettingsNote> : <FriendInvites links={links} preparing={preparing} />
          }
        />
      </SettingsSection>
      <SettingsSection title="Share a link">
        <SettingsRow
          id="community.inviteLinks"
          label="Invite links"
          hint="Anyone with the link can join, until it expires or runs out of uses."
          wide
          control={
            paused ? <SettingsNote tone="warn">{PAUSED}</SettingsNote> : <CreateLinkRow communityId={community.id} />
          }
          below={<LinkList communityId={community.id} links={links} preparing={preparing} paused={paused} />}
        />
      </SettingsSection>
    </>
  )
}
