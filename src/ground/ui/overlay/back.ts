import { useLayoutEffect } from 'react'
import { useLatest } from '../../state/latest.ts'
import { useSelected } from '../../state/source.ts'
import { createStore } from '../../state/store.ts'
import { type BackLayer, type BackRank, createBackStack } from './back-stack.ts'
import { noteRequest } from './last-input.ts'

/** Marks a Back control. A press on it leaves popovers to Back, so that one press undoes one layer. */
export const BACK_INPUT_ATTR = 'data-back-input'

/** The history of places, where Back goes once no layer is left. */
interface HistoryNavigator {
  back(): boolean
  peekLabel(): string | null | undefined
}

export interface BackState {
  enabled: boolean
  label?: string
}

const layers = createBackStack()
const version = createStore(0)
let historyNavigator: HistoryNavigator | null = null
let viaKeyboard = false

export const notifyBackChanged = (): void => version.update((count) => count + 1)

/** Returns the function that takes the layer away again. */
export function addBackLayer(rank: BackRank, layer: BackLayer): () => void {
  const remove = layers.add(rank, layer)
  notifyBackChanged()
  return () => {
    if (remove()) notifyBackChanged()
  }
}

/** Holds a layer while `active`; a null `onBack` blocks Back. Redrawing never lifts the layer above a newer one. */
export function useBackLayer(active: boolean, rank: BackRank, onBack: (() => void) | null, label?: string): void {
  const latest = useLatest({ onBack, label })
  useLayoutEffect(() => {
    if (!active) return
    return addBackLayer(rank, {
      get onBack() {
        return latest.current.onBack
      },
      get label() {
        return latest.current.label
      },
    })
  }, [active, rank, latest])

  const shown = active && onBack ? (label ?? '') : null
  // biome-ignore lint/correctness/useExhaustiveDependencies: the Back button reads `shown` through the stack
  useLayoutEffect(notifyBackChanged, [shown])
}

export function setHistoryNavigator(navigator: HistoryNavigator): () => void {
  historyNavigator = navigator
  notifyBackChanged()
  return () => {
    if (historyNavigator === navigator) historyNavigator = null
    notifyBackChanged()
  }
}

export function goBack(source: 'keyboard' | 'pointer' = 'pointer'): void {
  noteRequest()
  viaKeyboard = source === 'keyboard'
  try {
    const top = layers.top()
    if (top) top.onBack?.()
    else historyNavigator?.back()
  } finally {
    viaKeyboard = false
  }
}

/** True only while a handler runs for a Back that came from the keyboard. */
export const backViaKeyboard = (): boolean => viaKeyboard

export function backState(): BackState {
  const top = layers.top()
  if (top) return top.onBack ? { enabled: true, label: top.label || 'Back' } : { enabled: false }
  const place = historyNavigator?.peekLabel()
  return place ? { enabled: true, label: `Back to ${place}` } : { enabled: false }
}

/** Redraws only when the state changes, not with every version. */
export const useBackState = (): BackState => useSelected(version, backState)
