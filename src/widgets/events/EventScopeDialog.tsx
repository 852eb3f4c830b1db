import CalendarClock from 'lucide-react/icons/calendar-clock'
import CalendarRange from 'lucide-react/icons/calendar-range'
import { useId, useRef } from 'react'
import { isolate } from '../../../shared/bidi.ts'
import type { CommunityEvent, EventScope } from '../../../shared/frames/index.ts'
import { occurrenceRangeLabel } from '../../../shared/time/occurrences.ts'
import { eventRepeatLabel } from '../../domains/calendar/index.ts'
import { Button, classNames } from '../../ground/ui/controls/index.ts'
import { Modal } from '../../ground/ui/overlay/index.ts'
import styles from './EventScopeDialog.module.css'

export type ScopeAction = 'edit' | 'cancel'

interface EventScopeDialogProps {
  event: CommunityEvent
  action: ScopeAction
  onChoose(scope: EventScope): void
  onClose(): void
}

const CHOICES = [
  {
    scope: 'occurrence',
    label: 'This event',
    Icon: CalendarClock,
    cancel:
      'Cancels only this sitting. The rest of the series is untouched, and this day stays empty — it will not come back.',
    edit: 'Changes only this sitting. It stops following the schedule, so later “all events” edits leave it alone.',
  },
  {
    scope: 'series',
    label: 'All events',
    Icon: CalendarRange,
    cancel:
      'Cancels the whole repeating event, including every future sitting. Everyone invited is told. This cannot be undone.',
    edit: 'Changes every future sitting. A sitting already starting is left as it is, and removing a weekday deletes that day’s sittings along with their answers.',
  },
] as const

const UNKNOWN_RULE = 'This repeats on a schedule this version of Palvorin can’t describe.'

export function EventScopeDialog({ event, action, onChoose, onClose }: EventScopeDialogProps) {
  const id = useId()
  const first = useRef<HTMLButtonElement>(null)
  const cancels = action === 'cancel'
  const name = `${cancels ? 'Cancel' : 'Edit'} ${isolate(event.title)}`
  return (
    <Modal
      className="w2"
      title={cancels ? `${name}?` : name}
      ariaLabel={name}
      ariaDescribedBy={id}
      initialFocusRef={first}
      onClose={onClose}
    >
      <div className={classNames('body', styles.body)}>
        <div id={id}>
          <p>{eventRepeatLabel(event) ?? UNKNOWN_RULE}</p>
          <p>This sitting: {occurrenceRangeLabel(event.startsAt, event.endsAt)}</p>
        </div>
        {CHOICES.map(({ scope, label, Icon, [action]: help }) => (
          <button
            key={scope}
            ref={scope === 'occurrence' ? first : undefined}
            type="button"
            className={classNames('bare', styles.choice, cancels && scope === 'series' && styles.danger)}
            aria-label={label}
            aria-describedby={`${id}-${scope}`}
            onClick={() => onChoose(scope)}
          >
            <Icon className="icon" aria-hidden />
            <b>{label}</b>
            <span id={`${id}-${scope}`}>{help}</span>
          </button>
        ))}
      </div>
      <footer>
        <Button type="button" variant="ghost" onClick={() => onClose()}>
          {cancels ? 'Keep it' : 'Never mind'}
        </Button>
      </footer>
    </Modal>
  )
}
