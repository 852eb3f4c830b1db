import Search from 'lucide-react/icons/search'
import X from 'lucide-react/icons/x'
import { memo, useMemo, useState } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import type { CommunityRecord, RosterMember } from '../../../../shared/frames/index.ts'
import {
  type Roster,
  useChannelPerms,
  useGrantScope,
  usePeople,
  useRoster,
} from '../../../domains/communities/index.ts'
import { useWorkingHoursNow, useWorkToday } from '../../../domains/time/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { Field, IconButton } from '../../../ground/ui/controls/index.ts'
import { PANES, PaneSeam, paneStyle, type Seam } from '../../../ground/ui/panes/index.ts'
import { useProfileViewer } from '../profile-viewer.ts'
import { BotRow } from './BotRow.tsx'
import styles from './MemberList.module.css'
import { MemberRow } from './MemberRow.tsx'
import { botEntries, type Entry, memberEntries, rolesByRankOf, sortedByName } from './sections.ts'
import { VirtualEntries } from './VirtualEntries.tsx'

const SEARCH_THRESHOLD = 8
const PANE_ID = 'member-list'

interface MemberListProps {
  community: CommunityRecord
  selfId: string
  width?: number
  seam?: Seam | null
  onClose(): void
}

export const CommunityMemberList = memo(function CommunityMemberList(props: MemberListProps) {
  const { community, selfId, width = PANES.memberList.default, seam } = props
  const people = usePeople(community.id)
  const byName = useMemo(() => sortedByName(people?.values() ?? []).map(({ userId }) => userId), [people])
  const [typed, setTyped] = useState('')
  const searchable = byName.length > SEARCH_THRESHOLD

  return (
    <section id={PANE_ID} className={styles.pane} style={paneStyle(width)} aria-label="Community members and bots">
      {seam && <PaneSeam api={seam} edge="start" label="Resize member list" controls={PANE_ID} />}
      <header className={styles.head}>
        <h2 className="cut">{byName.length > 0 ? `Members — ${byName.length}` : 'Members'}</h2>
        <IconButton icon={X} label="Hide member list" onClick={props.onClose} />
      </header>
      {searchable && (
        <Field
          className={styles.search}
          icon={Search}
          label="Search members"
          labelHidden
          placeholder="Search members"
          value={typed}
          onChange={(event) => setTyped(event.target.value)}
        />
      )}
      <Sections {...{ community, selfId, byName }} query={searchable ? typed.trim() : ''} />
    </section>
  )
})

interface SectionsProps extends Pick<MemberListProps, 'community' | 'selfId'> {
  /** The members' ids. Sorted apart from the roster, which changes with every presence. */
  byName: readonly string[]
  query: string
}

function Sections({ community, selfId, byName, query }: SectionsProps) {
  const roster = useRoster(community.id)
  const presenceLive = useConnectionApi((connection) => connection.presenceLive)
  const members = useMemo(() => byName.flatMap((id) => roster?.[id] ?? []), [byName, roster])
  const rolesByRank = useMemo(() => rolesByRankOf(community.roles), [community.roles])
  const { rowInputs, markOf } = useRowInputs(community, selfId, roster, members)

  const entries = useMemo(() => {
    const people = memberEntries(members, rolesByRank, query.toLowerCase(), presenceLive)
    const text = members.length === 0 ? 'Loading members…' : `No members match “${isolate(query)}”.`
    const shown: Entry[] = people.length > 0 ? people : [{ kind: 'note', key: 'note', text }]
    return shown.concat(botEntries(community.bots ?? [], query.toLowerCase()))
  }, [members, rolesByRank, query, presenceLive, community.bots])

  function draw(entry: Entry) {
    switch (entry.kind) {
      case 'heading':
        return (
          <h3 className={`list-head ${styles.heading}`}>
            <bdi className="cut">{entry.title}</bdi>
            {` — ${entry.count}`}
          </h3>
        )
      case 'note':
        return <p className={styles.note}>{entry.text}</p>
      case 'bot':
        return <BotRow bot={entry.bot} presenceLive={presenceLive} />
      case 'member':
        return (
          <MemberRow
            {...rowInputs}
            {...{ community, selfId, rolesByRank, presenceLive }}
            member={entry.member}
            workNow={markOf(entry.member.userId, entry.member.workingHours?.zone)}
          />
        )
    }
  }
  // A new search starts at the top.
  return <VirtualEntries key={query} entries={entries} draw={draw} />
}

/** Each of the inputs keeps its identity when a presence changes, so that only that member's row redraws. */
function useRowInputs(
  community: CommunityRecord,
  selfId: string,
  roster: Roster | undefined,
  members: readonly RosterMember[],
) {
  const { canManageRoles, canKick, canBan } = useChannelPerms(community.id)
  const scope = useGrantScope(community, selfId)
  const hours = useMemo(() => members.map(({ workingHours }) => workingHours), [members])
  const absences = useMemo(() => members.map(({ absentUntil }) => absentUntil), [members])
  const nowForHours = useWorkingHoursNow(hours, absences)
  const { markOf, offices } = useWorkToday(community, roster)
  const { openProfile } = useProfileViewer()
  const onOpenProfile = useStable((member: RosterMember) => openProfile({ ...member, communityId: community.id }))
  return { markOf, rowInputs: { canManageRoles, canKick, canBan, scope, nowForHours, offices, onOpenProfile } }
}
