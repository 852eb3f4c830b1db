// Two weeks of a company: its events, and a row for each member.
import { memo, useMemo } from 'react'
import type { RosterMember } from '../../../../shared/frames/index.ts'
import { rangeHolds } from '../../../../shared/time/calendar-days.ts'
import {
  type CalendarSpanItem,
  fullDayLabel,
  type SpanItemOf,
  type TimedEventItem,
  type WorkBarItem,
} from '../../../domains/calendar/index.ts'
import type { Roster } from '../../../domains/communities/index.ts'
import { classNames, styleVariables } from '../../../ground/ui/controls/index.ts'
import { DayHead, paint, Spoken } from './bars.tsx'
import { NONE, useEventsByDay, useKeptLists, useRowLimit } from './kept-lists.ts'
import { type MemberActions, MemberRow } from './MemberRow.tsx'
import styles from './TeamView.module.css'
import type { ViewProps } from './view-props.ts'
import { daysLabel, dotted, eventTooltip, timeOnDay } from './words.ts'

const DAY_CHIPS = 2
const FIRST_ROWS = 24

const OUT_NOTES = {
  ready: 'Who’s out shows from today',
  loading: 'Loading who’s out…',
  failed: 'Who’s out didn’t load',
  off: 'Who’s out isn’t available',
}

interface TeamViewProps extends ViewProps, MemberActions {
  selfId: string
  members?: Roster
  outState: keyof typeof OUT_NOTES
  canEdit(member: RosterMember): boolean
  editingId?: string | null
  /** A member's list should keep its identity while it doesn't change. */
  workFor?(userId: string): readonly WorkBarItem[]
}

const collator = new Intl.Collator()

function inRowOrder(members: Roster, selfId: string) {
  const rank = ({ userId }: RosterMember) => Number(userId !== selfId)
  return Object.values(members).sort((a, b) => rank(a) - rank(b) || collator.compare(a.displayName, b.displayName))
}

function ownerOf(item: CalendarSpanItem, selfId: string): string {
  if (item.kind === 'leave') return selfId
  if (item.kind === 'ask') return item.request.userId
  return item.kind === 'out' ? item.userId : ''
}

export function TeamView(props: TeamViewProps) {
  const { days, todayKey, selfId, members, allDay, onOpenItem, onOpenEvent, onOpenDay, onOpenHours, onOpenWork } = props
  const byDay = useEventsByDay(props.events)
  const markers = useMemo(() => allDay.filter((item) => item.kind === 'event'), [allDay])
  const bars = useKeptLists(useMemo(() => Map.groupBy(allDay, (item) => ownerOf(item, selfId)), [allDay, selfId]))
  const limit = useRowLimit(FIRST_ROWS)
  const rows = useMemo(() => members && inRowOrder(members, selfId), [members, selfId])

  return (
    <div className={styles.scroll}>
      <div className={styles.board} style={styleVariables({ '--days': days.length })}>
        <div className={classNames(styles.row, styles.top)}>
          <p className={classNames(styles.name, styles.note)}>{OUT_NOTES[props.outState]}</p>
          <div className={styles.days}>
            {days.map((day) => (
              <DayHead key={day} compact {...{ day, todayKey, onOpenDay }} />
            ))}
          </div>
        </div>
        <section className={styles.row} aria-label="Company events">
          <p className={styles.name}>Company events</p>
          <div className={styles.days}>
            {days.map((day) => (
              <EventsCell
                key={day}
                {...{ day, todayKey, markers, onOpenEvent, onOpenDay }}
                events={byDay.get(day) ?? NONE}
              />
            ))}
          </div>
        </section>
        {!rows && <p className="empty field-note">Loading the team…</p>}
        <ul>
          {rows?.slice(0, limit).map((member) => {
            const isSelf = member.userId === selfId
            return (
              <MemberRow
                key={member.userId}
                {...{ member, isSelf, days, todayKey, onOpenItem, onOpenHours, onOpenWork }}
                bars={bars.get(member.userId) ?? NONE}
                work={props.workFor?.(member.userId)}
                isEdited={member.userId === props.editingId}
                myHours={isSelf ? props.myHours : undefined}
                onEdit={!isSelf && props.canEdit(member) ? props.onEdit : undefined}
              />
            )
          })}
        </ul>
      </div>
    </div>
  )
}

interface EventsCellProps extends Pick<ViewProps, 'todayKey' | 'onOpenEvent' | 'onOpenDay'> {
  day: string
  markers: readonly SpanItemOf<'event'>[]
  events: readonly TimedEventItem[]
}

const EventsCell = memo(function EventsCell(props: EventsCellProps) {
  const { day, todayKey, events } = props
  const covering = props.markers.filter((item) => rangeHolds(item, day))
  const chips = [
    ...covering.map((item) => ({ event: item.event, title: dotted(item.label, daysLabel(item, todayKey)), time: '' })),
    ...events
      .slice(0, DAY_CHIPS)
      .map((item) => ({ event: item.event, title: eventTooltip(item), time: timeOnDay(day, item) })),
  ].slice(0, DAY_CHIPS)
  const more = covering.length + events.length - chips.length

  return (
    <div className={classNames(styles.cell, day === todayKey && styles.today)} data-day={day}>
      {chips.map(({ event, title, time }) => (
        <button
          key={event.id}
          type="button"
          {...paint('event', styles.chip)}
          title={title}
          onClick={() => props.onOpenEvent(event.id)}
        >
          <span className="cut">{event.title}</span>
          <Spoken words={time} />
        </button>
      ))}
      {more > 0 && (
        <button
          type="button"
          className={styles.more}
          aria-label={`+${more} more ${more === 1 ? 'event' : 'events'} on ${fullDayLabel(day)}`}
          onClick={() => props.onOpenDay(day)}
        >
          +{more}
        </button>
      )}
    </div>
  )
})
