import type { ComponentProps } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { communityInitials } from '../../../../shared/names.ts'
import { useCommunitiesApi } from '../../../domains/communities/index.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import { Avatar, resolveAvatarGrad, UnreadBadge } from '../../../ground/ui/identity/index.ts'
import styles from './CommunityRail.module.css'
import { LabelledIcon } from './RailFlyout.tsx'
import { communityUnreadTotals } from './unread.ts'
import { useCommunityOrder } from './use-community-order.ts'

interface CommunitiesProps {
  selectedId: string | null | undefined
  /** The selected community's channels are on screen, with their own marks. */
  sidebarShown: boolean
  onSelect(communityId: string): void
}

export function Communities({ selectedId, sidebarShown, onSelect }: CommunitiesProps) {
  const { ids, drag, eventsOf } = useCommunityOrder()
  return ids.map((id) => (
    <div
      key={id}
      className={classNames(
        styles.place,
        id === selectedId && styles.here,
        id === drag?.id ? styles.dragged : id === drag?.overId && styles.dropPlace,
      )}
    >
      <CommunityIcon
        communityId={id}
        showsUnread={id !== selectedId || !sidebarShown}
        showsFlyout={!drag}
        aria-current={id === selectedId || undefined}
        onClick={() => onSelect(id)}
        {...eventsOf(id)}
      />
    </div>
  ))
}

interface CommunityIconProps extends ComponentProps<'button'> {
  communityId: string
  showsUnread: boolean
  showsFlyout: boolean
}

function CommunityIcon({ communityId, showsUnread, showsFlyout, ...button }: CommunityIconProps) {
  const icon = useCommunitiesApi(({ communities, channelUnread, channelMentionUnread }) => {
    const community = communities[communityId]
    if (!community) return null
    const { name, iconAccent, iconUrl, channels } = community
    const channelIds = showsUnread ? channels.map(({ id }) => id) : []
    const { count, mentions } = communityUnreadTotals(channelIds, channelUnread, channelMentionUnread)
    return { name, iconAccent, iconUrl, unread: count > 0, mentions }
  })
  if (!icon) return null

  const { name, unread, mentions } = icon
  const label = [name, unread && 'unread', mentions > 0 && `${mentions} mention you`].filter(Boolean).join(', ')
  return (
    <>
      {unread && <span className={styles.news} />}
      <LabelledIcon
        {...button}
        draggable
        flyout={showsFlyout ? isolate(name) : null}
        aria-keyshortcuts="Alt+ArrowUp Alt+ArrowDown"
      >
        {/* The picture names the button: its initials are no visible label. */}
        <span role="img" aria-label={label} className={styles.picture}>
          <Avatar
            name={name}
            initials={communityInitials(name)}
            size={48}
            avatarUrl={icon.iconUrl}
            accent={resolveAvatarGrad(icon.iconAccent, communityId)}
          />
        </span>
        <UnreadBadge count={mentions} mentions={mentions} ariaHidden />
      </LabelledIcon>
    </>
  )
}
