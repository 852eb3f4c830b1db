/*
 * Draws one person of the team board as a list row: the name on one side, the days with their bars
 * on the other. Bars are packed over the visible days, and work marks get a strip of their own
 * below them. Where myHours is given, OwnHours adds a line of working hours on top, merging equal
 * neighbours into one text. The row is memoized, so it is drawn again only when one of its props
 * changes identity.
 */
import Pencil from 'lucide-react/icons/pencil'
import { memo } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import type { DayBlocks, RosterMember } from '../../../../shared/frames/index.ts'
import { formatDayBlocks } from '../../../../shared/time/minutes.ts'
import { type CalendarSpanItem, fullDayLabel, packSpans, type WorkBarItem } from '../../../domains/calendar/index.ts'
import { classNames, IconButton, styleVariables } from '../../../ground/ui/controls/index.ts'
import { Avatar, resolveAvatarGrad } from '../../../ground/ui/identity/index.ts'
import { paint, SpanBar, WorkStrip } from './bars.tsx'
import styles from './TeamView.module.css'
import type { ViewProps } from './view-props.ts'

export interface MemberActions {
  /**
   * Leaving this out hides the whole line of hours. A null or undefined result for one day counts
   * as no hours on that day.
   */
  myHours?(day: string): DayBlocks | null | undefined
  onOpenHours(day: string): void
  onEdit?(userId: string): void
}

interface MemberRowProps extends MemberActions, Pick<ViewProps, 'days' | 'todayKey' | 'onOpenItem' | 'onOpenWork'> {
  member: RosterMember
  isSelf: boolean
  isEdited: boolean
  bars: readonly CalendarSpanItem[]
  work?: readonly WorkBarItem[]
}

/** The row already says whose bar it is. */
function shortLabel(item: CalendarSpanItem, name: string): string {
  if (item.kind === 'out') return 'Out'
  // An ask's label can start with the isolated name. It is cut only when it matches isolate(name)
  // exactly; otherwise the label stays whole.
  return item.kind === 'ask' ? item.label.replace(`${isolate(name)} · `, '') : item.label
}

export const MemberAvatar = ({ member }: { member: RosterMember }) => (
  <Avatar
    size={24}
    name={member.displayName}
    avatarUrl={member.avatarUrl}
    accent={resolveAvatarGrad(member.avatarAccent, member.userId)}
  />
)

export const MemberRow = memo(function MemberRow(props: MemberRowProps) {
  const { member, isSelf, days, todayKey, work, onEdit } = props
  const name = isSelf ? 'You' : member.displayName
  // The day cells are painted as one background: a board can have a thousand rows.
  const past = isSelf ? 0 : days.filter((day) => day < todayKey).length
  // With Monday to Friday shown and Wednesday as today, --past is 2 and --today is 2. A range
  // without today gives −1 for --today.
  const marks = styleVariables({ '--past': past, '--today': days.indexOf(todayKey) })

  return (
    <li className={classNames(styles.row, styles.member, isSelf && styles.self, props.isEdited && styles.edited)}>
      <div className={styles.name}>
        <MemberAvatar member={member} />
        <span className="cut grow" title={member.displayName}>
          {name}
        </span>
        {onEdit && (
          <IconButton
            small
            icon={Pencil}
            label={`Edit ${isolate(name)}’s calendar`}
            onClick={() => onEdit(member.userId)}
          />
        )}
      </div>
      <div className={styles.lanes} style={marks}>
        {props.myHours && <OwnHours {...props} />}
        <div className={styles.days}>
          {packSpans(props.bars, days).placed.map((bar) => (
            <SpanBar
              key={bar.item.id}
              compact
              placed={bar}
              label={shortLabel(bar.item, member.displayName)}
              onOpen={props.onOpenItem}
            />
          ))}
        </div>
        {work && <WorkStrip days={days} items={work} who={name} onOpen={props.onOpenWork} />}
      </div>
    </li>
  )
})

/** Hours that stay the same from day to day are written once, across those days. */
function OwnHours({ days, myHours, onOpenHours }: MemberRowProps) {
  const texts = days.map((day) => formatDayBlocks(myHours?.(day) ?? []))
  // Counts the days from at that share its text. For two equal days followed by a different one,
  // it finds index 2 and returns 2 for the first. The extra empty string ends a run that reaches
  // the last day, which works because callers ask only about days with text.
  const daysAlike = (at: number) => [...texts, ''].findIndex((text, later) => later > at && text !== texts[at]) - at
  return (
    <div className={styles.days}>
      {days.map((day, at) => {
        const text = texts[at]
        // A day without hours gets no button. The others are placed by explicit grid column, so
        // the gap stays where it belongs.
        if (!text) return null
        return (
          <button
            key={day}
            type="button"
            className={styles.hours}
            style={{ gridColumn: at + 1 }}
            aria-label={`${text}, your working hours on ${fullDayLabel(day)}`}
            onClick={() => onOpenHours(day)}
          >
            {text !== texts[at - 1] && (
              <span {...paint('hours', styles.band, undefined, styleVariables({ '--alike': daysAlike(at) }))}>
                <span>{text}</span>
              </span>
            )}
          </button>
        )
      })}
    </div>
  )
}
