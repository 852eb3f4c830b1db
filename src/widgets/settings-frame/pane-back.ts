import { useEffect, useState } from 'react'
import { useStable } from '../../ground/state/latest.ts'

interface PaneBackOptions<Tab> {
  tab: Tab | null
  setTab(tab: Tab): void
  searching: boolean
  clearSearch(): void
  canOpen(tab: Tab): boolean
  /** Called once the pane that a jump or Back led to is drawn, without the button that was pressed. */
  onStepped(): void
}

/** The way back from a jump, one step deep. Without `back`, Back closes the page. */
export function useSettingsPaneBack<Tab extends string>(options: PaneBackOptions<Tab>) {
  const { tab, setTab, searching, clearSearch, canOpen } = options
  const [from, setFrom] = useState<Tab | null>(null)
  const [steps, setSteps] = useState(0)

  const onStepped = useStable(options.onStepped)
  useEffect(() => {
    if (steps > 0) onStepped()
  }, [steps, onStepped])
  const countStep = () => setSteps((count) => count + 1)

  const jumpToPane = useStable((next: Tab) => {
    if (tab !== null && next !== tab) setFrom(tab)
    setTab(next)
    countStep()
  })
  const pickPane = (next: Tab) => {
    setFrom(null)
    setTab(next)
  }
  const stepTo = (previous: Tab) => () => {
    pickPane(previous)
    countStep()
  }

  const cameFrom = !searching && from !== null && from !== tab && canOpen(from) ? from : null
  const stepBack = cameFrom === null ? undefined : stepTo(cameFrom)
  return { cameFrom, jumpToPane, pickPane, back: searching ? clearSearch : stepBack }
}
