import Check from 'lucide-react/icons/check'
import CircleAlert from 'lucide-react/icons/circle-alert'
import Clock from 'lucide-react/icons/clock'
import { timeLabel } from '../../../shared/days.ts'
import { Avatar, resolveAvatarGrad } from '../../ground/ui/identity/index.ts'
import type { PendingStatus } from './pending-rows.ts'
import type { MessageSender } from './types.ts'

export interface SendMark {
  status: PendingStatus
  label: string
}

interface WhenProps {
  ts: number
  /** A row that isn't a message yet shows how its sending goes in place of a time. */
  send: SendMark | null
}

const SEND_ICON = { sending: Clock, sent: Check, failed: CircleAlert }
const SENT_TITLE = 'Delivered — this copy clears when you return to the present'

function When({ ts, send, glyphOnly }: WhenProps & { glyphOnly?: boolean }) {
  if (!send) return <time>{timeLabel(ts)}</time>
  const Icon = SEND_ICON[send.status]
  return (
    <span className="send-state" role="status" title={send.status === 'sent' ? SENT_TITLE : send.label}>
      <Icon className="icon" aria-hidden />
      <span className={glyphOnly ? 'sr' : 'cut'}>{send.label}</span>
    </span>
  )
}

/** The avatar beside the first row of a cluster; beside the others, their time. */
export function RowGutter({
  sender,
  startsGroup,
  ...when
}: WhenProps & { sender: MessageSender; startsGroup: boolean }) {
  const { userId, displayName, avatarAccent, avatarUrl } = sender
  return (
    <div className="group-msg-gutter">
      {startsGroup ? (
        <Avatar name={displayName} avatarUrl={avatarUrl} accent={resolveAvatarGrad(avatarAccent, userId)} />
      ) : (
        <span className="group-msg-time-hover">
          <When {...when} glyphOnly />
        </span>
      )}
    </div>
  )
}

export function RowHead({ name, ...when }: WhenProps & { name: string }) {
  return (
    <div className="group-msg-head">
      <bdi className="person-name cut">{name}</bdi>
      <When {...when} />
    </div>
  )
}
