import type { PresenceStatus } from '../../../../shared/frames/index.ts'
import { classNames } from '../controls/index.ts'

export const STATUS_LABEL = {
  online: 'Online',
  away: 'Away',
  busy: 'Busy',
  offline: 'Offline',
} as const satisfies Record<PresenceStatus, string>

const isOnPhone = (status: PresenceStatus, mobile: boolean) => mobile && status === 'online'

export const presenceLabel = (status: PresenceStatus, mobile = false): string =>
  isOnPhone(status, mobile) ? 'Online on phone' : STATUS_LABEL[status]

interface PresenceDotProps {
  status: PresenceStatus
  /** Online from a phone only. */
  mobile?: boolean
  /** Stands in a line of text, not on an avatar. */
  inline?: boolean
  /** Replaces the tooltip and silences the dot: the caller speaks the state elsewhere. */
  label?: string
}

export function PresenceDot({ status, mobile = false, inline, label }: PresenceDotProps) {
  const className = classNames('presence', isOnPhone(status, mobile) ? 'mobile' : status, inline && 'inline')
  if (label) return <span className={className} title={label} aria-hidden />

  const spoken = presenceLabel(status, mobile)
  return <span className={className} title={spoken} role="img" aria-label={spoken} />
}
