// Everything that a calendar does with one community's events: one form and one question at a time.
import { type ReactNode, useEffect, useRef, useState } from 'react'
import type { CommunityEvent, CommunityRecord, EventDraft, EventScope } from '../../../shared/frames/index.ts'
import {
  type ActiveEventCall,
  EventsContext,
  isEditableSeries,
  useCommunityEvents,
  useEventJoin,
} from '../../domains/calendar/index.ts'
import { useChannelPerms, useCommunitiesApi } from '../../domains/communities/index.ts'
import { useDomain } from '../../ground/gateway/slice.ts'
import { useStable } from '../../ground/state/latest.ts'
import { useNowTick } from '../../ground/state/now-tick.ts'
import { type Confirm, useConfirm, useToast } from '../../ground/ui/feedback/index.ts'
import { eventCallState } from './EventCallControl.tsx'
import type { EventCardActions } from './EventCard.tsx'
import { EventScopeDialog, type ScopeAction } from './EventScopeDialog.tsx'
import { DISCARD_EVENT, eventChanges } from './event-changes.ts'
import { CommunityEventForm } from './form/CommunityEventForm.tsx'
import type { CreateMode, FormMode } from './form/fields.ts'
import type { EventChange } from './form/reading.ts'

interface EventActionsOptions {
  community: CommunityRecord
  selfId: string
  schedulingZone?: string | null
  activeEventCall?: ActiveEventCall | null
  /** Gets the event's id for an edit. */
  onFormOpen?(eventId?: string): void
  /** May keep a form from opening. */
  beforeFormOpen?(): boolean | Promise<boolean>
  /** Only for answering and joining: the roster isn't asked for. */
  readOnly?: boolean
}

type FormTarget = CreateMode | { kind: 'edit'; id: string; scope: EventScope }

const keyOf = (target: FormTarget) =>
  target.kind === 'edit' ? `${target.id}:${target.scope}` : `create:${target.startsAt ?? ''}:${target.endsAt ?? ''}`

function useFormTarget({ beforeFormOpen, onFormOpen }: EventActionsOptions, confirm: Confirm) {
  const [target, setTarget] = useState<FormTarget | null>(null)
  const isTyped = useRef(false)
  const show = useStable((next: FormTarget) => {
    setTarget(next)
    onFormOpen?.(next.kind === 'edit' ? next.id : undefined)
  })
  const open = useStable((next: FormTarget) => {
    const replaces = isTyped.current && target && keyOf(target) !== keyOf(next)
    const allowed = replaces ? confirm(DISCARD_EVENT) : (beforeFormOpen?.() ?? true)
    if (allowed === true) show(next)
    else if (allowed) void allowed.then((yes) => yes && show(next))
  })
  return {
    ...{ target, open },
    close: useStable(() => setTarget(null)),
    onTyped: useStable((typed: boolean) => {
      isTyped.current = typed
    }),
  }
}

function useRosterForInvites(communityId: string, isNeeded: boolean) {
  const isMissing = useCommunitiesApi((api) => !api.communityRosters[communityId])
  const requestRoster = useCommunitiesApi((api) => api.requestRoster)
  useEffect(() => {
    if (isNeeded && isMissing) requestRoster(communityId)
  }, [isNeeded, isMissing, communityId, requestRoster])
}

/** Null while the edited event isn't in the list. */
function modeOf(target: FormTarget | null, events: readonly CommunityEvent[], mayCreate: boolean): FormMode | null {
  if (target?.kind !== 'edit') return mayCreate ? target : null
  const event = events.find(({ id }) => id === target.id)
  return event ? { kind: 'edit', event, scope: target.scope } : null
}

export function useEventActions(options: EventActionsOptions) {
  const { community, selfId, schedulingZone, activeEventCall, readOnly = false } = options
  const source = useDomain(EventsContext)
  const held = useCommunityEvents(community.id)
  const { canManageEvents } = useChannelPerms(community.id)
  const { join, joiningEvents } = useEventJoin()
  const now = useNowTick()
  const confirm = useConfirm()
  const { target, open, close, onTyped } = useFormTarget(options, confirm)
  const mode = modeOf(target, held.events ?? [], canManageEvents)
  const changes = eventChanges(community.id, source, {
    ...{ confirm, toast: useToast() },
    onCancel({ id, seriesId }, scope) {
      const edited = mode?.kind === 'edit' && mode.event
      if (edited && (edited.id === id || (scope === 'series' && edited.seriesId === seriesId))) close()
    },
  })
  const [question, setQuestion] = useState<{ id: string; action: ScopeAction } | null>(null)
  useRosterForInvites(community.id, canManageEvents && !readOnly)

  const isCancelled = target?.kind === 'edit' && held.events !== undefined && !mode
  const onCancelled = useStable(() => {
    changes.tellGone()
    close()
  })
  useEffect(() => void (isCancelled && onCancelled()), [isCancelled, onCancelled])

  function askEdit(event: CommunityEvent) {
    if (event.detached || !isEditableSeries(event)) open({ kind: 'edit', id: event.id, scope: 'occurrence' })
    else setQuestion({ id: event.id, action: 'edit' })
  }

  function choose(event: CommunityEvent, action: ScopeAction, scope: EventScope) {
    setQuestion(null)
    if (action === 'edit') open({ kind: 'edit', id: event.id, scope })
    else if (scope === 'occurrence') changes.cancelSitting(event)
    else void changes.cancelSeries(event)
  }

  function submit(mode: FormMode, draft: EventDraft, change: EventChange) {
    if (mode.kind === 'create') source.get().createCommunityEvent(community.id, draft)
    else if (mode.scope === 'series') changes.saveSeries(mode.event, change)
    else return changes.saveOne(mode.event, change, close)
    close()
  }

  const cardActions = (event: CommunityEvent): EventCardActions => ({
    selfId,
    now,
    canManage: canManageEvents,
    callState: eventCallState(event, activeEventCall, now),
    joining: joiningEvents[event.id] === true,
    onJoin: () => join(community.id, event.id),
    onRsvp: (rsvp) => source.get().rsvpCommunityEvent(community.id, event.id, rsvp),
    onEdit: () => askEdit(event),
    onDelete: () => (event.seriesId ? setQuestion({ id: event.id, action: 'cancel' }) : changes.cancelOneOff(event)),
    onReset: () => changes.reset(event),
  })

  const form: ReactNode = mode && target && (
    <CommunityEventForm
      key={keyOf(target)}
      {...{ community, selfId, schedulingZone, mode, onTyped }}
      onSubmit={(...saved) => submit(mode, ...saved)}
      onCancel={close}
    />
  )
  const asked = question && held.events?.find(({ id }) => id === question.id)
  const dialogs: ReactNode = asked && (
    <EventScopeDialog
      event={asked}
      action={question.action}
      onChoose={(scope) => choose(asked, question.action, scope)}
      onClose={() => setQuestion(null)}
    />
  )
  const startCreate = useStable((seed?: Omit<CreateMode, 'kind'>) =>
    open({ kind: 'create', startsAt: seed?.startsAt, endsAt: seed?.endsAt }),
  )
  return {
    ...held,
    canManageEvents,
    startCreate,
    closeForm: close,
    formOpen: mode !== null,
    /** Another key is another form. */
    formKey: target ? keyOf(target) : '',
    form,
    dialogs,
    cardActions,
    now,
  }
}
