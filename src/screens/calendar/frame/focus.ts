import { useEffect, useLayoutEffect, useRef } from 'react'
import { useOnce } from '../../../ground/state/store.ts'
import type { Paging } from './paging.ts'

export type CalendarFocus = ReturnType<typeof useCalendarFocus>

/** Knows where the focus goes when the side panel closes. */
export function useCalendarFocus() {
  const body = useRef<HTMLDivElement>(null)
  return useOnce(() => {
    let opener: Element | null = null
    return {
      body,
      toBody: () => body.current?.focus(),
      remember() {
        opener ??= document.activeElement
      },
      /** Beside the panel, a narrow page shows few of its days: that of the opener should be among them. */
      showOpener() {
        const edge = body.current?.getBoundingClientRect().right ?? 0
        if (!opener || !body.current?.contains(opener) || opener.getBoundingClientRect().right <= edge) return
        opener.scrollIntoView({ block: 'nearest', inline: 'nearest' })
      },
      forget() {
        opener = null
      },
      /** The schedule may hold nothing for today: then the next day that it lists. */
      showToday() {
        const date =
          body.current?.querySelector('[aria-current="date"]') ?? body.current?.querySelector('[data-day] > h2')
        // As much as fits of the whole day, and always its date.
        for (const place of [date?.closest('[data-day]'), date]) {
          place?.scrollIntoView({ block: 'nearest', inline: 'nearest' })
        }
      },
      giveBack() {
        if (!opener) return
        const heir = opener.isConnected && opener !== document.body ? opener : body.current
        opener = null
        if (heir instanceof HTMLElement) heir.focus()
      },
    }
  })
}

/** Also catches the focus when its day leaves the screen: outside the page, the page's keys would stop working. */
export function useFocusKeeping(focus: CalendarFocus, panelOpen: boolean, { days, todayCalls }: Paging): void {
  // By now a menu that opened the panel has given the focus back, and the panel hasn't taken it yet.
  useLayoutEffect(() => void (panelOpen && focus.remember()), [panelOpen, focus])
  useEffect(() => void (panelOpen && focus.showOpener()), [panelOpen, focus])
  useEffect(() => void (panelOpen || focus.giveBack()), [panelOpen, focus])
  useEffect(() => void (todayCalls > 0 && focus.showToday()), [todayCalls, focus])
  useEffect(() => void (days && document.activeElement === document.body && focus.toBody()), [days, focus])
}
