/*
 * Shows where a member works on one day, through a card shared by oneself and colleagues. Only
 * one's own card reports unsaved input to the panel and can lead to the usual week. A colleague's
 * card gets its first lines from colleagueLines.
 */
import { isolate } from '../../../../shared/bidi.ts'
import { colleagueWorkFirstLines, ownWorkFirstLines } from '../../../domains/calendar/index.ts'
import { WorkDayCard } from '../../time/index.ts'
import type { PanelContext } from './page-context.ts'

interface WorkPageProps {
  ctx: PanelContext
  userId: string
  day: string
}

/** A colleague's holidays and hours are known only while their calendar is edited. */
function colleagueLines({ ctx: { data, editing }, userId, day }: WorkPageProps): string[] {
  const lines = colleagueWorkFirstLines(data.out, userId, day)
  // The calendar being edited may belong to someone else, whose holidays and hours must not appear
  // here.
  if (editing.current?.member.userId !== userId) return lines
  const { member, cal } = editing.current
  const holiday = cal.holidayOf(day)
  if (holiday) lines.push(`Public holiday: ${holiday}`)
  // An empty list means known to be free, while missing hours prove nothing and add no line. A
  // holiday or an absence already explains the day, so the sentence is left out then.
  const isFree = lines.length === 0 && cal.blocksFor(day)?.length === 0
  return isFree ? [`${isolate(member.displayName)} doesn’t work this day.`] : lines
}

export function WorkPage(props: WorkPageProps) {
  const { ctx, userId, day } = props
  const { community, self, data } = ctx
  const card = { community, selfId: self.id, userId, day, todayKey: ctx.paging.todayKey, read: ctx.work.read }
  if (userId !== self.id) return <WorkDayCard {...card} name={data.nameOf(userId)} firstLines={colleagueLines(props)} />
  return (
    <WorkDayCard
      {...card}
      name="You"
      firstLines={ownWorkFirstLines(day, { ...data.t, hours: data.blocksFor(day) })}
      onDirtyChange={ctx.panel.onDraftDirty}
      onOpenPattern={ctx.patternsOffered ? () => ctx.open({ kind: 'workPattern' }) : undefined}
    />
  )
}
