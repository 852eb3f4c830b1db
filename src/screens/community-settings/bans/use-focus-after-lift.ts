import { useEffect, useRef } from 'react'
import type { CommunityBanEntry } from '../../../../shared/frames/index.ts'

const buttonsIn = (area: HTMLElement | null) => [...(area?.querySelectorAll('button') ?? [])]

/** A lifted row takes the focus with it; this hands it to the button that moves into its place, or to the list. */
export function useFocusAfterLift(bans: readonly CommunityBanEntry[] | undefined) {
  const area = useRef<HTMLDivElement>(null)
  const lifted = useRef<{ userId: string; place: number } | null>(null)

  useEffect(() => {
    const lift = lifted.current
    if (!lift || bans?.some(({ userId }) => userId === lift.userId)) return
    lifted.current = null
    if (document.activeElement && document.activeElement !== document.body) return
    const buttons = buttonsIn(area.current)
    const next = buttons[lift.place] ?? buttons.at(-1) ?? area.current
    next?.focus()
  }, [bans])

  const noteLift = (userId: string, button: HTMLButtonElement) => {
    lifted.current = { userId, place: buttonsIn(area.current).indexOf(button) }
  }
  return { area, noteLift }
}
