import Video from 'lucide-react/icons/video'
import type { CommunityEvent } from '../../../shared/frames/index.ts'
import { type ActiveEventCall, canJoinEvent, JOINING_LABEL, REJOIN_WHY } from '../../domains/calendar/index.ts'
import { Button } from '../../ground/ui/controls/index.ts'

export type EventCallState = 'none' | 'here' | 'rejoin'

export function eventCallState(
  event: CommunityEvent,
  call: ActiveEventCall | null | undefined,
  now: number,
): EventCallState {
  if (call?.eventId !== event.id) return 'none'
  return call.moved && canJoinEvent(event, now) ? 'rejoin' : 'here'
}

export const InCallStatus = () => (
  <span role="status" className="chip ok">
    You’re in this call
  </span>
)

interface JoinButtonProps {
  /** For a first join; a rejoin has its own words. */
  text?: string
  title?: string
  rejoin: boolean
  joining: boolean
  onJoin(): void
}

export function JoinButton({ text = 'Join', title, rejoin, joining, onJoin }: JoinButtonProps) {
  const idle = rejoin ? { text: 'Rejoin', name: REJOIN_WHY, title: REJOIN_WHY } : { text, name: undefined, title }
  return (
    <Button
      type="button"
      variant="primary"
      className="small"
      title={idle.title}
      aria-label={joining ? JOINING_LABEL : idle.name}
      unavailable={joining}
      onClick={() => onJoin()}
    >
      <Video className="icon s" aria-hidden />
      {joining ? JOINING_LABEL : idle.text}
    </Button>
  )
}
