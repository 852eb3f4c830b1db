import type { CommunityEvent } from '../../../../shared/frames/index.ts'
import type { Calendar } from './use-calendar.ts'

/** Beside someone else's calendar there is no answer to an event: it would still be one's own. */
export function cardActionsIn({ actions, editing }: Pick<Calendar, 'actions' | 'editing'>, event: CommunityEvent) {
  const { onRsvp, ...others } = actions.cardActions(event)
  return editing.current ? others : { ...others, onRsvp }
}
