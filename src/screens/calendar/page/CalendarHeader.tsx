/*
 * Fills the calendars' common header with what a community's calendar adds: the menu for new
 * entries, the leave chip of a company, the inbox button and the layers menu. The chip and the
 * inbox button keep no state of their own. They toggle a target on `calendar.panel`, and read it
 * back to tell whether their panel is open.
 */
import Inbox from 'lucide-react/icons/inbox'
import { formatMinutes } from '../../../../shared/time/minutes.ts'
import { workLocationsPaused } from '../../../../shared/time/places/policy.ts'
import { useClearMyMarks } from '../../../domains/time/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { Button, classNames } from '../../../ground/ui/controls/index.ts'
import { WorkPausedNote } from '../../time/index.ts'
import { Header } from '../frame/Header.tsx'
import { CalendarLayersMenu, CalendarNewMenu } from './menus.tsx'
import styles from './page.module.css'
import type { Calendar } from './use-calendar.ts'

export function CalendarHeader({ calendar }: { calendar: Calendar }) {
  const { community, views } = calendar
  const paused = useConnectionApi((api) => workLocationsPaused(community, api.features))
  // Called whether work locations are paused or not, as a hook must be; its result is used only in
  // the note for the paused case.
  const clear = useClearMyMarks(community)
  return (
    <Header paging={calendar.paging} subtitle={community.name} lead={<CalendarNewMenu calendar={calendar} />}>
      {calendar.isCompany && <LeaveChip calendar={calendar} />}
      <InboxButton calendar={calendar} />
      <CalendarLayersMenu
        offers={calendar.offers}
        layers={views.layers}
        onToggle={views.toggleLayer}
        note={paused && <WorkPausedNote clear={clear} />}
      />
    </Header>
  )
}

const NOT_LOADED = {
  loading: { short: 'Leave…', title: 'Your leave is loading…' },
  failed: { short: 'Leave didn’t load', title: 'Your leave didn’t load — open My time to retry.' },
}

function LeaveChip({ calendar: { data, panel } }: { calendar: Calendar }) {
  const { balanceSentence: balance, pendingMinutes, loadTimedOut } = data.t
  // Starts with a comma because it is added to the end of both the title and the spoken name. With
  // 0 minutes it is empty, and both end cleanly.
  const pending = pendingMinutes > 0 ? `, ${formatMinutes(pendingMinutes)} waiting for a decision` : ''
  // A balance is shown as soon as there is one, even if `loadTimedOut` is set. Only without it
  // does that flag choose between the loading and the failed words.
  const { short, title } = balance
    ? { short: balance.short, title: balance.headline + pending }
    : NOT_LOADED[loadTimedOut ? 'failed' : 'loading']
  return (
    <Button
      type="button"
      className={classNames('small num', styles.toggle, balance?.state === 'over' && styles.over)}
      title={title}
      aria-label={`${short} — My time${pending}`}
      aria-expanded={panel.target?.kind === 'mytime'}
      onClick={() => panel.toggle({ kind: 'mytime' })}
    >
      {short}
    </Button>
  )
}

function InboxButton({ calendar: { data, sick, panel } }: { calendar: Calendar }) {
  // Sick reports not yet acknowledged count along with the inbox: 2 entries and 1 report show as
  // 3.
  const count = data.inbox.length + sick.unacked.length
  const failed = data.inboxState === 'failed'
  const isOpen = panel.target?.kind === 'inbox'
  // An open inbox keeps its button when the last entry is dealt with, so the panel can still be
  // closed by it. Listed sick reports that are all acknowledged keep it too, but without a badge.
  if (count === 0 && !failed && sick.listed.length === 0 && !isOpen) return null

  const counted = count > 0 ? `Waiting for you, ${count}` : 'Waiting for you'
  // A failed load wins over the count, as the inbox's part of it can't be relied on: with 1 sick
  // report counted, the badge still shows "!" and not 1.
  const name = failed ? 'Waiting for you — didn’t load' : counted
  return (
    <Button
      type="button"
      className={classNames('small', styles.toggle)}
      title={name}
      aria-label={name}
      aria-expanded={isOpen}
      onClick={() => panel.toggle({ kind: 'inbox' })}
    >
      <Inbox className="icon s" aria-hidden />
      <span className={styles.words}>Waiting for you </span>
      {(failed || count > 0) && (
        <span className={classNames('badge', failed && 'mention')}>{failed ? '!' : count}</span>
      )}
    </Button>
  )
}
