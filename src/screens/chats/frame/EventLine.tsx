import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { timeLabel } from '../../../../shared/days.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import styles from './frame.module.css'

interface EventLineProps {
  icon: LucideIcon
  messageId?: string
  danger?: boolean
  children: ReactNode
}

/** A row that nobody wrote: its icon stands where an avatar would. */
export const EventLine = ({ icon: Icon, messageId, danger, children }: EventLineProps) => (
  <div className={classNames(styles.event, danger && styles.danger)} data-mid={messageId}>
    <Icon className="icon s" aria-hidden />
    {children}
  </div>
)

export const RowTime = ({ ts }: { ts: number }) => <time className={styles.time}>{timeLabel(ts)}</time>
