import { memo, useMemo } from 'react'
import { monthName, twoDigits, weekdayInitials, weekdayLabels } from '../../../../shared/days.ts'
import { calendarDaysOf, rangeHolds, weekdayOfDayKey } from '../../../../shared/time/calendar-days.ts'
import { daysInMonth } from '../../../../shared/time/local-days.ts'
import { clipToDays, eventsByDay, fullDayLabel, localMidnight, viewDays } from '../../../domains/calendar/index.ts'
import { useOnce } from '../../../ground/state/store.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import type { ViewProps } from './view-props.ts'
import { dayOfMonth } from './words.ts'
import styles from './YearView.module.css'

type YearViewProps = Pick<ViewProps, 'todayKey' | 'allDay' | 'events' | 'onOpenDay'> & { year: number }

function monthsOf(year: number) {
  return Array.from({ length: 12 }, (_, at) => {
    const month = `${year}-${twoDigits(at + 1)}`
    const start = localMidnight(`${month}-01`)
    return { name: monthName(start), days: calendarDaysOf(`${month}-01`, `${month}-${daysInMonth(start)}`) }
  })
}

export function YearView({ year, todayKey, allDay, events, onOpenDay }: YearViewProps) {
  const weekdays = useOnce(weekdayLabels)
  const initials = useOnce(weekdayInitials)
  const months = useMemo(() => monthsOf(year), [year])
  const leave = useMemo(() => allDay.filter((item) => item.kind === 'leave'), [allDay])
  const eventDays = useMemo(() => {
    const days = viewDays('year', `${year}-01-01`)
    const marked = allDay.flatMap((item) => {
      const shown = item.kind === 'event' && clipToDays(item, days)
      return shown ? days.slice(shown.col, shown.col + shown.span) : []
    })
    return new Set([...eventsByDay(events).keys(), ...marked])
  }, [year, allDay, events])

  return (
    <div className={styles.year}>
      {months.map(({ name, days }) => (
        <section key={name} aria-label={name}>
          <h2>{name}</h2>
          <div className={styles.days}>
            {weekdays.map((weekday, at) => (
              <span key={weekday} aria-hidden>
                {initials[at]}
              </span>
            ))}
            {days.map((day) => {
              const bar = leave.find((item) => rangeHolds(item, day))
              return (
                <YearDay
                  key={day}
                  {...{ day, onOpenDay }}
                  isToday={day === todayKey}
                  hasEvents={eventDays.has(day)}
                  leave={bar?.label}
                  pending={bar?.pending}
                />
              )
            })}
          </div>
        </section>
      ))}
    </div>
  )
}

interface YearDayProps extends Pick<ViewProps, 'onOpenDay'> {
  day: string
  isToday: boolean
  hasEvents: boolean
  leave?: string
  pending?: boolean
}

const YearDay = memo(function YearDay({ day, isToday, hasEvents, leave, pending, onOpenDay }: YearDayProps) {
  const number = dayOfMonth(day)
  return (
    <button
      type="button"
      className={classNames(leave && (pending ? styles.pending : styles.leave), hasEvents && styles.events)}
      style={number === 1 ? { gridColumn: weekdayOfDayKey(day) || 7 } : undefined}
      aria-label={[fullDayLabel(day), leave, hasEvents && 'events'].filter(Boolean).join(', ')}
      aria-current={isToday ? 'date' : undefined}
      onClick={() => onOpenDay(day)}
    >
      {number}
    </button>
  )
})
