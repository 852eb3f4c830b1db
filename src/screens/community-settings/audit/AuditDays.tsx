import type { LucideIcon } from 'lucide-react'
import { auditActionLabel, parseAuditAction } from '../../../../shared/communities/audit.ts'
import { dayLabel, fullDate, timeLabel } from '../../../../shared/days.ts'
import type { AuditLogEntry } from '../../../../shared/frames/index.ts'
import { auditActorLabel, groupByDay, ICON_FOR } from '../../../domains/communities/index.ts'
import { useMidnightRefresh } from '../../../ground/state/midnight.ts'
import styles from './CommunityAuditSection.module.css'

/** A map, because the server may name any kind, also "constructor". */
const ICONS = new Map<string | undefined, LucideIcon>(Object.entries(ICON_FOR))

export function AuditDays({ entries }: { entries: readonly AuditLogEntry[] }) {
  const today = useMidnightRefresh()
  return groupByDay(entries).map((group) => {
    const label = dayLabel(group.day, today)
    return (
      <div key={group.entries[0]?.id} className={styles.day}>
        <h4>{label}</h4>
        <ul aria-label={label}>
          {group.entries.map((entry) => (
            <AuditEntry key={entry.id} entry={entry} />
          ))}
        </ul>
      </div>
    )
  })
}

function AuditEntry({ entry }: { entry: AuditLogEntry }) {
  const { ts, action, actorId, targetName, detail } = entry
  const Icon = ICONS.get(entry.targetKind) ?? ICON_FOR.role
  const onThemself = actorId !== undefined && actorId === entry.targetId
  const [date, time] = [fullDate(ts), timeLabel(ts)]
  return (
    <li className={styles.entry} data-unknown={parseAuditAction(action) ? undefined : true}>
      <Icon className="icon" aria-hidden />
      <div className="grow">
        <p>
          <b dir="auto">{auditActorLabel(entry.actorName)}</b> {auditActionLabel(action)}{' '}
          {targetName && !onThemself && <b dir="auto">{targetName}</b>}
        </p>
        {detail && (
          <p className={styles.detail}>
            <bdi>{detail}</bdi>
          </p>
        )}
      </div>
      <time dateTime={new Date(ts).toISOString()} title={date}>
        <span className="sr">{date}, </span>
        {time}
      </time>
    </li>
  )
}
