import { createContext, useContext, useLayoutEffect } from 'react'
import { useStable } from '../../state/latest.ts'
import { useOnce } from '../../state/store.ts'

type CloseIfBehind = (dialog: Element | null) => void

const OPEN_POPOVERS = new Set<CloseIfBehind>()

/** Closes every open popover whose anchor lies outside `dialog`, newest first. */
export function closePopoversBehind(dialog: Element | null): void {
  for (const closeIfBehind of [...OPEN_POPOVERS].reverse()) closeIfBehind(dialog)
}

export const closeAllPopovers = (): void => closePopoversBehind(null)

/** Calls `close`, at most once, when something opens that `anchor` is no part of. */
export function useCloseBehindDialogs(anchor: Element | null, close: () => void): void {
  const closeIfBehind = useStable((dialog: Element | null) => {
    if (dialog?.contains(anchor)) return
    OPEN_POPOVERS.delete(closeIfBehind)
    close()
  })
  useLayoutEffect(() => {
    OPEN_POPOVERS.add(closeIfBehind)
    return () => void OPEN_POPOVERS.delete(closeIfBehind)
  }, [closeIfBehind])
}

interface Family {
  parent: Family | null
  /** The popover's own element and those of all popovers opened from it. */
  members: Set<Element>
}

export const NestedPopovers = createContext<Family | null>(null)

/** A popover with its descendants, which are drawn elsewhere on the page but count as inside it. */
export function useFamily(): Family {
  const parent = useContext(NestedPopovers)
  return useOnce(() => ({ parent, members: new Set<Element>() }))
}

const lineOf = (family: Family | null): Family[] => (family ? [family, ...lineOf(family.parent)] : [])

/** Enters a popover's element in its own family and in those of all its ancestors. */
export function useMembership(family: Family, popover: Element | null): void {
  useLayoutEffect(() => {
    if (!popover) return
    for (const { members } of lineOf(family)) members.add(popover)
    return () => {
      for (const { members } of lineOf(family)) members.delete(popover)
    }
  }, [family, popover])
}
