import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react'
import { isTextField } from '../../../ground/ui/overlay/index.ts'
import { channelAccessButton } from './RoleChannelAccess.tsx'

type Pane = RefObject<HTMLElement | null>

const focus = (element: HTMLElement | null | undefined) => element?.focus({ preventScroll: true })

/** In one column, the focus follows the view when the half that held it is hidden. */
export function useFocusFollowsView(paneRef: Pane, view: 'master' | 'detail') {
  const shown = useRef(view)
  useLayoutEffect(() => {
    if (shown.current === view) return
    shown.current = view
    const pane = paneRef.current
    const find = (selector: string) => pane?.querySelector<HTMLElement>(`.master-detail > .columns > ${selector}`)
    if (!pane || !find('.bar')?.checkVisibility()) return
    const focused = document.activeElement
    if (isTextField(focused) || (pane.contains(focused) && focused?.checkVisibility())) return
    focus(view === 'detail' ? find('.bar button') : (find('.master [aria-pressed="true"]') ?? find('.master button')))
  }, [paneRef, view])
}

/** The button that opened a channel's permissions is gone once the role has no override there. */
export function useFocusAfterChannelEditor(paneRef: Pane, isOpen: boolean) {
  const wasOpen = useRef(isOpen)
  useEffect(() => {
    const hasClosed = wasOpen.current && !isOpen
    wasOpen.current = isOpen
    // The focus has then fallen to the page, or to the dialog around the pane.
    const pane = paneRef.current
    if (hasClosed && pane && document.activeElement?.contains(pane)) focus(channelAccessButton(pane))
  }, [paneRef, isOpen])
}
