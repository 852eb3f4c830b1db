import { type ReactNode, useEffect, useState } from 'react'
import { type Clock, systemClock } from '../../../shared/clock.ts'
import { CONTEXT_GRANT_TTL_MS } from '../../../shared/limits.ts'
import { forgetAtSignOut } from '../../ground/state/private-memory.ts'
import { useToast } from '../../ground/ui/feedback/index.ts'
import { AppContextMenu } from './AppContextMenu.tsx'
import { type Cursor, type MenuAction, type MenuModel, menuModelOf } from './model.ts'
import { perform } from './perform.ts'

/** Only the main process knows what a right-click allows; only the page knows which element was clicked. */
function onRightClicks(clock: Clock, show: (model: MenuModel | null) => void) {
  let cursor: Cursor | null = null
  const note = ({ clientX: x, clientY: y, target }: MouseEvent) => {
    cursor = { x, y, element: target instanceof HTMLElement ? target : null, at: clock.monotonic() }
  }
  window.addEventListener('contextmenu', note, true)
  const stopReports = window.palvorin?.ctx.onShow((request) => show(menuModelOf(request, cursor, clock.monotonic())))
  return () => {
    window.removeEventListener('contextmenu', note, true)
    stopReports?.()
  }
}

/** Draws the menu of every right-click that no screen has claimed. */
export function AppContextMenuProvider({ children, clock = systemClock }: { children?: ReactNode; clock?: Clock }) {
  const toast = useToast()
  const [model, setModel] = useState<MenuModel | null>(null)

  useEffect(() => onRightClicks(clock, setModel), [clock])
  useEffect(() => forgetAtSignOut(() => setModel(null)), [])
  useEffect(() => (model ? clock.after(CONTEXT_GRANT_TTL_MS, () => setModel(null)) : undefined), [model, clock])

  const act = (action: MenuAction) => {
    if (!window.palvorin) return
    perform(action, window.palvorin, toast).catch((error) => console.warn(`[menu] ${action.kind} failed`, error))
  }

  return (
    <>
      {children}
      {model && <AppContextMenu model={model} onAction={act} onClose={() => setModel(null)} />}
    </>
  )
}
