import { useMemo } from 'react'
import { systemClock } from '../../../shared/clock.ts'
import { useForeground } from '../../ground/state/foreground.ts'
import { useLatest } from '../../ground/state/latest.ts'
import { useOnce } from '../../ground/state/store.ts'
import { useToast } from '../../ground/ui/feedback/index.ts'
import { createNotifier, type Notifier, type Situation } from './notifier.ts'
import { type Ringing, useRinging } from './use-ringing.ts'

export type NotificationsOptions = Omit<Situation, 'focused' | 'toast'> & Ringing

export interface Notifications extends Notifier {
  /** The window is in the foreground. Conversations count as read only then. */
  focused: boolean
}

/** The operations never change; the record does only with `focused`. */
export function useNotifications(options: NotificationsOptions): Notifications {
  const focused = useForeground()
  const toast = useToast()
  const situation = useLatest({ ...options, focused, toast })
  const notifier = useOnce(() => createNotifier(() => situation.current, systemClock))

  useRinging({ ...options, focused })
  return useMemo(() => ({ ...notifier, focused }), [notifier, focused])
}
