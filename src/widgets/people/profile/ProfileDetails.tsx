/*
 * Draws the facts below the name: bio, leave, place of work, working hours, membership, secret
 * chat, mutual friends and earlier handles. Each row depends on its own value and is left out
 * without it, so an empty card yields an empty container. `Fact` gives the single-line rows one
 * shape, while `MutualFriends` and `FormerNames` draw the lists.
 */
import type { LucideIcon } from 'lucide-react'
import CalendarDays from 'lucide-react/icons/calendar-days'
import CalendarOff from 'lucide-react/icons/calendar-off'
import Clock from 'lucide-react/icons/clock'
import Moon from 'lucide-react/icons/moon'
import type { ReactNode } from 'react'
import { fullDate, monthYear } from '../../../../shared/days.ts'
import { Avatar, autoAvatarGrad, Handle } from '../../../ground/ui/identity/index.ts'
import styles from './ProfileDetails.module.css'
import { type FormerHandles, type Mutuals, mutualNames } from './resolve.ts'
import type { WorkLines } from './use-work-lines.ts'

/**
 * Bounds the avatars, not the names: `mutualNames` has its own, lower limit.
 */
const MAX_CHIPS = 5
const CHIP_PX = 32

export interface ProfileDetailsProps extends WorkLines {
  bio?: string
  memberSince?: number
  secretRow?: ReactNode
  /**
   * The full number. `mutuals` may hold fewer people, so the two are passed separately.
   */
  mutualCount?: number
  mutuals?: Mutuals
  formerHandles?: FormerHandles
}

/** The lower part of a card. When it is empty, the stylesheet hides it and its divider. */
export function ProfileDetails(props: ProfileDetailsProps) {
  const { bio, absenceLine, workLine, workingHoursLine: hours, memberSince, secretRow } = props
  // The defaults let the checks below compare numbers. A bare `mutualCount &&` would make React
  // print a 0.
  const { mutualCount = 0, mutuals = [], formerHandles = [] } = props
  return (
    <div className={styles.details}>
      {bio && (
        <p className={styles.bio} dir="auto">
          {bio}
        </p>
      )}
      {absenceLine && <Fact mark={CalendarOff} {...absenceLine} />}
      {workLine && <Fact mark={workLine.glyph} label={workLine.label} detail="right now" />}
      {hours && (
        <Fact
          mark={hours.working ? Clock : Moon}
          label={hours.label}
          detail={`${hours.detail ? `${hours.detail} · ` : ''}it’s ${hours.localTime} there`}
        />
      )}
      {memberSince !== undefined && <Fact mark={CalendarDays} label="Member since" detail={monthYear(memberSince)} />}
      {secretRow}
      {mutualCount > 0 && <MutualFriends count={mutualCount} sample={mutuals} />}
      {formerHandles.length > 0 && <FormerNames handles={formerHandles} />}
    </div>
  )
}

/**
 * `mark` is either a text glyph or an icon component. It is renamed to `Mark` because JSX takes a
 * lowercase tag for an HTML element. The label stands in `bdi`, so that its writing direction
 * can't reorder the detail after it.
 */
const Fact = ({ mark: Mark, label, detail }: { mark: LucideIcon | string; label: string; detail: string }) => (
  <p className={styles.fact}>
    <span className={styles.mark} aria-hidden>
      {typeof Mark === 'string' ? Mark : <Mark className="icon s" />}
    </span>
    <span>
      <bdi className={styles.label}>{label}</bdi> {detail}
    </span>
  </p>
)

function MutualFriends({ count, sample }: { count: number; sample: Mutuals }) {
  // With a count of 7 and a sample of 6, five avatars appear, then "+2". The rest is counted from
  // the avatars drawn, so an empty sample with a count of 3 gives just "+3".
  const chips = sample.slice(0, MAX_CHIPS)
  // Empty for an empty sample, and then the separator is left out as well.
  const names = mutualNames(count, sample)
  return (
    <div className={styles.mutuals}>
      <span className={styles.chips} aria-hidden>
        {chips.map(({ userId, displayName }) => (
          <Avatar key={userId} name={displayName} size={CHIP_PX} accent={autoAvatarGrad(userId)} />
        ))}
        {count > chips.length && <span className={styles.rest}>+{count - chips.length}</span>}
      </span>
      <p>
        <b>{count}</b> mutual friend{count !== 1 && 's'}
        {names && ` · ${names}`}
      </p>
    </div>
  )
}

/**
 * The key joins handle and end date, since a person may have given up the same handle twice.
 */
const FormerNames = ({ handles }: { handles: FormerHandles }) => (
  <section className={styles.former}>
    <h3>Previously known as</h3>
    <ul>
      {handles.map(({ handle, until }) => (
        <li key={`${handle}:${until}`}>
          <Handle handle={handle} /> <span className={styles.until}>until {fullDate(until)}</span>
        </li>
      ))}
    </ul>
  </section>
)
