// Sends what a manager does to an event, after a question where it can't be undone or shows the event to more people.
import { isolate } from '../../../shared/bidi.ts'
import type { CommunityEvent, EventScope } from '../../../shared/frames/index.ts'
import { type EventsApi, inviteeDiff, isWideningVisibility } from '../../domains/calendar/index.ts'
import type { Source } from '../../ground/state/source.ts'
import type { Confirm, ConfirmOptions, ShowToast } from '../../ground/ui/feedback/index.ts'
import type { EventChange } from './form/reading.ts'

const QUESTIONS = {
  cancel: (title) => ({
    title: `Cancel ${title}?`,
    body: 'Everyone invited will be told it is cancelled. This cannot be undone.',
    confirmLabel: 'Cancel event',
    cancelLabel: 'Keep it',
  }),
  cancelSeries: (title) => ({
    title: `Cancel every ${title}?`,
    body: 'The whole repeating event goes, including every future sitting and the answers people gave. Everyone invited will be told. This cannot be undone.',
    confirmLabel: 'Cancel all events',
    cancelLabel: 'Keep them',
    followsAnother: true,
  }),
  widen: (title) => ({
    title: `Let everyone see ${title}?`,
    body: 'Its title, agenda and the list of who is coming become visible to everyone who can see the channel — including people who were never invited.',
    confirmLabel: 'Make it visible',
    cancelLabel: 'Keep it private',
    tone: 'primary',
  }),
  reset: (title) => ({
    title: `Put ${title} back on its schedule?`,
    body: 'The changes made to this one sitting are discarded. It goes back to the repeating event’s time, title and channel, and follows it again from now on.',
    confirmLabel: 'Back on schedule',
    cancelLabel: 'Leave it',
    tone: 'primary',
  }),
} satisfies Record<string, (title: string) => ConfirmOptions>

export const DISCARD_EVENT: ConfirmOptions = {
  title: 'Discard this event?',
  body: 'What you typed in the event form is not saved.',
  confirmLabel: 'Discard',
  cancelLabel: 'Keep editing',
}

const GONE = 'That event was cancelled while you were deciding — nothing was changed.'

interface Host {
  confirm: Confirm
  toast: ShowToast
  /** Before a cancellation is sent. */
  onCancel(event: CommunityEvent, scope?: EventScope): void
}

export function eventChanges(communityId: string, events: Source<EventsApi>, { confirm, toast, onCancel }: Host) {
  const api = events.get()
  const agrees = (question: keyof typeof QUESTIONS, { title }: { title: string }) =>
    confirm(QUESTIONS[question](isolate(title)))

  function cancel(event: CommunityEvent, scope?: EventScope) {
    onCancel(event, scope)
    api.deleteCommunityEvent(communityId, event.id, scope)
  }
  const tellGone = () => toast(GONE, 'warn', { key: 'event-gone' })

  function saveSitting(
    { id }: CommunityEvent,
    { inviteeIds, inviteeBaseline = [], repeat: _rule, ...patch }: EventChange,
  ) {
    if (!events.get().communityEvents[communityId]?.some((event) => event.id === id)) return void tellGone()
    const change = inviteeIds && inviteeDiff(inviteeBaseline, inviteeIds)
    if (change) api.inviteToCommunityEvent(communityId, id, change)
    api.updateCommunityEvent(communityId, id, patch)
  }

  return {
    tellGone,
    async cancelOneOff(event: CommunityEvent) {
      if (await agrees('cancel', event)) cancel(event)
    },
    cancelSitting: (event: CommunityEvent) => cancel(event, 'occurrence'),
    async cancelSeries(event: CommunityEvent) {
      if (await agrees('cancelSeries', event)) cancel(event, 'series')
    },
    async reset(event: CommunityEvent) {
      if (await agrees('reset', event)) api.reattachCommunityEvent(communityId, event.id)
    },
    saveSeries({ id }: CommunityEvent, { title, description, channelId, ringing, repeat }: EventChange) {
      const patch = { title, description, channelId, ringing, ...(repeat && { repeat }) }
      api.updateCommunityEvent(communityId, id, { ...patch, scope: 'series' })
    },
    /** Resolves to false when the person keeps the event private after all. */
    async saveOne(event: CommunityEvent, change: EventChange, onDone: () => void): Promise<boolean> {
      const { visibility = event.visibility, title = event.title } = change
      if (isWideningVisibility(event.visibility, visibility) && !(await agrees('widen', { title }))) return false
      saveSitting(event, change)
      onDone()
      return true
    },
  }
}
