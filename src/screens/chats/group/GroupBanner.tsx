import Ban from 'lucide-react/icons/ban'
import { useState } from 'react'
import { useBlockedIds } from '../../../domains/friends/index.ts'
import { ackBlockNotice, loadBlockNoticeAcks } from '../../../ground/prefs/index.ts'
import { Banner } from '../../../ground/ui/controls/index.ts'
import { AiCards } from '../../../widgets/thread/index.ts'
import { RunningCallStrip, StripButton } from '../frame/Strip.tsx'
import styles from './group.module.css'
import type { GroupThreadProps } from './types.ts'

const BLOCKED_GROUP_NOTICE = {
  title: "You've blocked someone in this group",
  body: 'Their messages are hidden for you. You can leave, or stay and show a message when you want to.',
}

const unacknowledgedBlocked = (memberIds: string[], blockedIds: ReadonlySet<string>, acknowledged: readonly string[]) =>
  memberIds.filter((id) => blockedIds.has(id) && !acknowledged.includes(id))

type BannerProps = GroupThreadProps & { onStayed(): void }

export function GroupBanner(props: BannerProps & { callLabel: string | null }) {
  const { callLabel, onJoinCall } = props
  return (
    <>
      <BlockedNotice {...props} />
      {callLabel && <RunningCallStrip text={callLabel} joinLabel="Join the group call" onJoin={onJoinCall} />}
      <AiCards>{props.aiDrafts}</AiCards>
    </>
  )
}

function BlockedNotice({ group, onLeave, onStayed }: BannerProps) {
  const [acknowledged, setAcknowledged] = useState(() => loadBlockNoticeAcks()[group.id] ?? [])
  const memberIds = group.members.map(({ userId }) => userId)
  const blocked = unacknowledgedBlocked(memberIds, useBlockedIds(), acknowledged)
  if (blocked.length === 0) return null

  function stay() {
    ackBlockNotice(group.id, blocked)
    setAcknowledged([...acknowledged, ...blocked])
    onStayed()
  }

  const actions = (
    <>
      {onLeave && <StripButton onClick={onLeave}>Leave group</StripButton>}
      <StripButton onClick={stay}>Stay</StripButton>
    </>
  )
  return (
    <section aria-label={BLOCKED_GROUP_NOTICE.title}>
      <Banner tone="warn" icon={Ban} actions={actions}>
        <b className={styles.noticeTitle}>{BLOCKED_GROUP_NOTICE.title}</b>
        {BLOCKED_GROUP_NOTICE.body}
      </Banner>
    </section>
  )
}
