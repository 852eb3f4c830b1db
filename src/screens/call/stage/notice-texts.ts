import { isolate } from '../../../../shared/bidi.ts'
import { twoDigits } from '../../../../shared/days.ts'

export function formatCountdown(ms: number): string {
  const seconds = Math.max(0, Math.ceil(ms / 1000))
  return `${Math.floor(seconds / 60)}:${twoDigits(seconds % 60)}`
}

export function groupCallWaitingLine(groupName: string): string {
  const name = groupName.trim()
  const subject = name ? `Everyone in ${isolate(name)}` : 'Everyone in the group'
  return `Group calls don't ring. ${subject} is notified and sees a Join button in the chat.`
}
