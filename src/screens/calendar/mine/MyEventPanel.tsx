/*
 * Shows one event in a side panel, headed by its community's name and tone. The card is drawn
 * without the means to manage the event, even for those who may: a note sends them to the
 * community's own calendar. A second note explains why an event isn't counted as one's own.
 */
import type { CommunityEvent, CommunityRecord, UserRecord } from '../../../../shared/frames/index.ts'
import type { ActiveEventCall } from '../../../domains/calendar/index.ts'
import { styleVariables } from '../../../ground/ui/controls/index.ts'
import type { Seam } from '../../../ground/ui/panes/index.ts'
import { CalendarPanelFrame, EventCard, useEventActions } from '../../../widgets/events/index.ts'
import { Dot } from '../views/bars.tsx'
import styles from './MyCalendar.module.css'
import { type CommunityTone, isAttendee, isMyEvent } from './merge.ts'

interface MyEventPanelProps {
  event: CommunityEvent
  community: CommunityRecord
  self: UserRecord
  activeEventCall?: ActiveEventCall | null
  tone?: CommunityTone
  width?: number
  seam?: Seam
  onClose(): void
}

export const ToneDot = ({ tone }: { tone?: CommunityTone }) => (
  <span className={styles.tone} style={styleVariables({ '--edge': tone?.color })}>
    <Dot />
  </span>
)

export function MyEventPanel({ event, community, self, activeEventCall, tone, ...frame }: MyEventPanelProps) {
  const actions = useEventActions({ community, selfId: self.id, activeEventCall, readOnly: true })
  const name = <bdi>{community.name}</bdi>
  // Shown only when `isMyEvent` is false. An attendee for whom that holds has answered 'no', as
  // any other answer, or none, would count. Whoever isn't an attendee hasn't been asked, and can
  // still answer.
  const whyNotMine = isAttendee(event, self.id) ? (
    'You said you can’t make it.'
  ) : (
    <>Open to everyone in {name} — answer to add it to yours.</>
  )
  return (
    <CalendarPanelFrame {...frame} title={community.name} lead={<ToneDot tone={tone} />} focusKey={event.id}>
      <EventCard event={event} {...actions.cardActions(event)} canManage={false} />
      {actions.canManageEvents && <p className="field-note">To change or cancel it, open {name}’s calendar.</p>}
      {!isMyEvent(event, self.id) && <p className="field-note">{whyNotMine}</p>}
    </CalendarPanelFrame>
  )
}
