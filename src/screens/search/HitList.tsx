import Hash from 'lucide-react/icons/hash'
import MessageCircle from 'lucide-react/icons/message-circle'
import Users from 'lucide-react/icons/users'
import { memo, useEffect, useMemo } from 'react'
import { railTimeLabel } from '../../../shared/days.ts'
import type { SearchHit } from '../../../shared/frames/index.ts'
import { CommunitiesContext, useCommunitiesApi } from '../../domains/communities/index.ts'
import { useFriendsApi } from '../../domains/friends/index.ts'
import { useGroupsApi } from '../../domains/groups/index.ts'
import type { NotificationTag } from '../../domains/notifications/index.ts'
import { useDomain } from '../../ground/gateway/slice.ts'
import { classNames } from '../../ground/ui/controls/index.ts'
import styles from './GlobalSearchPanel.module.css'
import { type DisplayContext, groupSearchHits, searchAuthorName } from './hits.ts'
import { searchSnippet } from './snippet.ts'

const ICONS = { dm: MessageCircle, group: Users, channel: Hash }

export type OnOpenHit = (tag: NotificationTag, messageId: string) => void

interface HitListProps {
  hits: readonly SearchHit[]
  term: string
  selfId: string
  onOpen: OnOpenHit
}

export const HitList = memo(function HitList({ hits, term, selfId, onOpen }: HitListProps) {
  const known = useDisplayContext(selfId)
  useMissingRosters(hits)
  return groupSearchHits(hits, known).map(({ key, kind, label, tag, communityId, hits: own }) => {
    const Icon = ICONS[kind]
    return (
      <section key={key}>
        <h3 className={classNames('list-head', styles.place)}>
          <Icon className="icon s" aria-hidden />
          <span className="cut">{label}</span>
        </h3>
        <ul aria-label={label}>
          {own.map((hit) => (
            <HitRow
              key={hit.messageId}
              hit={hit}
              term={term}
              author={searchAuthorName(hit, known, communityId)}
              onOpen={tag ? () => onOpen(tag, hit.messageId) : undefined}
            />
          ))}
        </ul>
      </section>
    )
  })
})

function useDisplayContext(selfId: string): DisplayContext {
  return {
    selfId,
    friends: useFriendsApi((api) => api.friends),
    groups: useGroupsApi((api) => api.groups),
    communities: useCommunitiesApi((api) => api.communities),
    rosters: useCommunitiesApi((api) => api.communityRosters),
  }
}

/** Names the authors in communities that weren't opened yet. */
function useMissingRosters(hits: readonly SearchHit[]) {
  const source = useDomain(CommunitiesContext)
  useEffect(() => {
    const { communities, communityRosters, requestRoster } = source.get()
    for (const communityId of new Set(hits.map((hit) => hit.communityId ?? ''))) {
      if (Object.hasOwn(communities, communityId) && !communityRosters[communityId]) requestRoster(communityId)
    }
  }, [source, hits])
}

function HitRow({ hit, term, author, onOpen }: { hit: SearchHit; term: string; author: string; onOpen?(): void }) {
  const { before, match, after } = useMemo(() => searchSnippet(hit.body, term), [hit.body, term])
  return (
    <li>
      <button
        type="button"
        className={classNames('row', styles.hit)}
        aria-disabled={!onOpen || undefined}
        title={onOpen ? undefined : 'Can’t open — this conversation isn’t loaded yet'}
        onClick={onOpen}
      >
        <span className={classNames('cut-line', styles.meta)}>
          <b className="cut">{author}</b>
          <span className="num"> · {railTimeLabel(hit.ts)}</span>
        </span>
        <span className={styles.words} dir="auto">
          {before}
          {match && <mark>{match}</mark>}
          {after}
        </span>
      </button>
    </li>
  )
}
