// How a past call reads in a conversation.
import type { CallEvent } from '../../../shared/frames/index.ts'

export const CALL_BACK_LABEL = 'Call back'
export const ASK_CALL_BACK_LABEL = 'Ask to call back'
export const ASKED_CALL_BACK_LABEL = 'Asked them to call you back'

interface CallRowView {
  icon: 'outgoing' | 'incoming' | 'missed' | 'declined'
  label: string
  detail?: string
  danger?: boolean
  canAskCallBack?: boolean
}

function fmtCallDuration(seconds: number): string {
  const minutes = Math.floor(seconds / 60)
  if (minutes < 1) return `${seconds}s`
  if (minutes >= 60) return `${Math.floor(minutes / 60)}h ${minutes % 60}m`
  return seconds % 60 ? `${minutes}m ${seconds % 60}s` : `${minutes}m`
}

export function callRowView({ callerId, outcome, kind, durationSec = 0 }: CallEvent, selfId: string): CallRowView {
  const outgoing = callerId === selfId
  if (outcome === 'answered') {
    return {
      icon: outgoing ? 'outgoing' : 'incoming',
      label: `${outgoing ? 'Outgoing' : 'Incoming'} ${kind === 'video' ? 'video call' : 'call'}`,
      detail: durationSec > 0 ? fmtCallDuration(durationSec) : undefined,
    }
  }
  if (outcome !== 'missed') {
    return { icon: 'declined', label: outgoing ? 'Call declined' : 'You declined', canAskCallBack: outgoing }
  }
  return outgoing
    ? { icon: 'outgoing', label: 'No answer', canAskCallBack: true }
    : { icon: 'missed', label: 'Missed call', danger: true }
}

/** The first of equals. */
export function newestCallEventId(events: readonly CallEvent[]): string | undefined {
  const newestTs = Math.max(...events.map(({ ts }) => ts))
  return events.find(({ ts }) => ts === newestTs)?.id
}
