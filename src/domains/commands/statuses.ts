import type { Clock } from '../../../shared/clock.ts'
import { type ByKey, withKey, without } from '../../ground/state/records.ts'

export const COMMAND_STATUS_LINGER_MS = 8000

export interface CommandStatus {
  tone: 'sending' | 'error'
  text: string
  at: number
  /** The invocation that it is about. */
  key: string
}

type Statuses = ByKey<CommandStatus>

/** One status line for each channel. An error clears itself after a while. */
export function createStatuses(clock: Clock, change: (edit: (statuses: Statuses) => Statuses) => void) {
  const lingering = new Map<string, () => void>()

  /** With a key, only if the status is still that invocation's. */
  const clear = (channelId: string, key?: string) =>
    change((all) => (key === undefined || all[channelId]?.key === key ? without(all, channelId) : all))

  function set(channelId: string, status: Omit<CommandStatus, 'at'>) {
    change((all) => withKey(all, channelId, { ...status, at: clock.now() }))
    if (status.tone !== 'error') return
    lingering.get(channelId)?.()
    lingering.set(
      channelId,
      clock.after(COMMAND_STATUS_LINGER_MS, () => clear(channelId, status.key)),
    )
  }

  function stopTimers() {
    for (const cancel of lingering.values()) cancel()
    lingering.clear()
  }

  return { set, clear, stopTimers }
}
