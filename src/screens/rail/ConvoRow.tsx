import type { MouseEvent, ReactNode } from 'react'
import { railTimeLabel } from '../../../shared/days.ts'
import { classNames } from '../../ground/ui/controls/index.ts'
import { CutLine, UnreadBadge } from '../../ground/ui/identity/index.ts'
import { RowButton } from '../../ground/ui/rows/index.ts'
import styles from './ConversationsRail.module.css'

interface ConvoRowProps {
  picture: ReactNode
  name: string
  /** Stands after the name. */
  mark?: ReactNode
  /** The last activity; 0 for none. */
  ts: number
  /** The start of the local day. */
  today: number
  preview: string
  typing?: boolean
  unread: number
  mentions?: number
  selected: boolean
  onSelect(): void
  onMenu(event: MouseEvent): void
  /** The row's menu. */
  children?: ReactNode
}

export function ConvoRow(props: ConvoRowProps) {
  const { picture, name, mark, ts, today, preview, typing, unread, mentions, selected, onSelect, onMenu } = props
  return (
    <li className={styles.convo} onContextMenu={onMenu}>
      <RowButton className={classNames(unread > 0 && 'unread')} selected={selected} onSelect={onSelect}>
        <span className="lines">
          <span className="line">
            <span className="name cut">{name}</span>
            {mark}
            {ts > 0 && <span className="when">{railTimeLabel(ts, today)}</span>}
          </span>
          <span className="line">
            <CutLine className={classNames('sub grow', typing && styles.typing)} text={typing ? 'typing…' : preview} />
            <UnreadBadge count={unread} mentions={mentions} />
          </span>
        </span>
      </RowButton>
      {/* Beside the row, not in it: a friend's picture is a button, and screen readers read a button as one piece. */}
      <span className={styles.picture}>{picture}</span>
      {props.children}
    </li>
  )
}
