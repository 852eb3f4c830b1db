// Which page the side panel shows, where its Back leads, and the question before a draft is lost.
import { useRef, useState } from 'react'
import { useStable } from '../../../ground/state/latest.ts'
import { useConfirm } from '../../../ground/ui/feedback/index.ts'
import { useEventActions } from '../../../widgets/events/index.ts'
import { type CalendarPanelTarget, discardQuestion, holdsDraft, samePage } from '../panel/target.ts'

/**
 * Null means that no page is shown, which is how close and toggle ask for it.
 */
type Page = CalendarPanelTarget | null

interface PanelOptions {
  events: Parameters<typeof useEventActions>[0]
  nameOf(userId: string): string
  /** After every change of page. */
  onSwitch(): void
}

export type Panel = ReturnType<typeof usePanel>['panel']

/** The event form opens through the event actions, so the two are made together. */
export function usePanel({ events, nameOf, onSwitch }: PanelOptions) {
  // The page and its Back target sit in one state object, so a page is never shown with the Back
  // of the page before it.
  const [{ target, from }, setPages] = useState<{ target: Page; from: Page }>({ target: null, from: null })
  // A ref, since the dirty flag is read only when a switch is asked for and a change to it needs
  // no render.
  const isDirty = useRef(false)
  const confirm = useConfirm()

  const hasDraft = (page: CalendarPanelTarget) => isDirty.current && holdsDraft(page)
  const agreesToLose = (page: CalendarPanelTarget) =>
    confirm(discardQuestion(page, 'userId' in page ? nameOf(page.userId) : ''))

  function show(next: Page, back: Page) {
    // samePage is false for pages that hold no draft, so the flag survives only when the same
    // draft page is shown again, such as hours of the same day with a new Back.
    if (!target || !next || !samePage(target, next)) isDirty.current = false
    // A closed panel keeps no Back: with next null, from becomes null too.
    setPages({ target: next, from: next && back })
  }

  const actions = useEventActions({
    ...events,
    // An open form never asks here, because holdsDraft is false for the form page.
    beforeFormOpen: () => (target && hasDraft(target) ? agreesToLose(target) : true),
    onFormOpen(eventId) {
      onSwitch()
      if (target?.kind === 'form') return
      // Back leads to the event only when its own page opened the form. From any other page the
      // form has no Back.
      show({ kind: 'form' }, target?.kind === 'event' && target.id === eventId ? target : null)
    },
  })

  const switchTo = useStable((next: Page, back: Page, then?: () => void) => {
    // The form's open state lives in the event actions, so leaving its page has to close it there
    // as well.
    if (next?.kind !== 'form') actions.closeForm()
    onSwitch()
    show(next, back)
    then?.()
  })

  function losesInput(page: CalendarPanelTarget, next: Page) {
    // The form does not report to isDirty, so leaving it for any other page, or closing the panel,
    // asks first.
    if (page.kind === 'form') return next?.kind !== 'form'
    return hasDraft(page) && !(next && samePage(page, next))
  }

  const request = useStable((next: Page, back: Page = null, then?: () => void) => {
    if (target && losesInput(target, next)) void agreesToLose(target).then((yes) => yes && switchTo(next, back, then))
    else switchTo(next, back, then)
  })

  const panel = {
    ...{ target, from, request },
    close: useStable(() => request(null)),
    // Only the kind is compared: with the day page of 2 March open, toggling 3 March closes the
    // panel.
    toggle: (page: CalendarPanelTarget) => request(target?.kind === page.kind ? null : page),
    /** What the page showed is no longer there: nothing is asked. */
    onGone: useStable(() => {
      actions.closeForm()
      // The page before takes over without a Back of its own. If there was none, the panel closes.
      show(from, null)
    }),
    onDraftDirty: useStable((dirty: boolean) => {
      isDirty.current = dirty
    }),
  }
  return { panel, actions }
}
