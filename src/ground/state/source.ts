import { useCallback, useRef, useSyncExternalStore } from 'react'
import type { Store } from './store.ts'

/** The reading side of a store. A source never changes, so passing one down redraws nothing. */
export type Source<State> = Pick<Store<State>, 'get' | 'subscribe'>

export const constant = <State>(state: State): Source<State> => ({ get: () => state, subscribe: () => () => {} })

/** A source computed from others. `compute` runs again only after one of the inputs has changed. */
export function derived<State>(inputs: readonly Source<unknown>[], compute: () => State): Source<State> {
  let last: { from: unknown[]; state: State } | undefined
  return {
    get() {
      if (!last?.from.every((state, index) => Object.is(state, inputs[index]?.get()))) {
        last = { from: inputs.map((input) => input.get()), state: compute() }
      }
      return last.state
    },
    subscribe(listener) {
      const stops = inputs.map((input) => input.subscribe(listener))
      return () => {
        for (const stop of stops) stop()
      }
    },
  }
}

/** A store's state and its unchanging actions in one record. */
export const withActions = <State extends object, Actions extends object>(state: Source<State>, actions: Actions) =>
  derived([state], (): State & Actions => ({ ...state.get(), ...actions }))

/** Calls `listener` now and after every change, without a draw. Returns the function that stops this. */
export function watch<State>(source: Source<State>, listener: (state: State) => void): () => void {
  listener(source.get())
  return source.subscribe(() => listener(source.get()))
}

const isPlain = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype

/** Arrays and plain records are compared one level deep, everything else by identity. */
function sameSelection(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (Array.isArray(a) && Array.isArray(b)) return a.length === b.length && a.every((x, at) => Object.is(x, b[at]))
  if (!isPlain(a) || !isPlain(b)) return false
  const keys = Object.keys(a)
  return keys.length === Object.keys(b).length && keys.every((key) => key in b && Object.is(a[key], b[key]))
}

let postponed: Set<() => void> | null = null

/** Runs `work`, and each component's selector once after it instead of after every change. `get()` stays current. */
export function selectAfter(work: () => void): void {
  if (postponed) return void work()
  const waiting = new Set<() => void>()
  postponed = waiting
  try {
    work()
  } finally {
    postponed = null
    for (const reselect of waiting) reselect()
  }
}

/**
 * Redraws only when the selection changes. `select` may build a record or an array, but must not build one inside
 * that (`{ rows: list ?? [] }`): it would differ every time, and redraw without end.
 */
export function useSelected<State, Part>(source: Source<State>, select: (state: State) => Part): Part {
  const kept = useRef<{ part: Part }>(null)
  const subscribe = useCallback(
    (reselect: () => void) => source.subscribe(() => (postponed ? postponed.add(reselect) : reselect())),
    [source],
  )
  return useSyncExternalStore(subscribe, () => {
    const part = select(source.get())
    if (!kept.current || !sameSelection(kept.current.part, part)) kept.current = { part }
    return kept.current.part
  })
}

/** The selector of some fields by name: `useDmsApi(pick('sendDm', 'markRead'))`. */
export const pick =
  <State, Key extends keyof State>(...keys: Key[]) =>
  (state: State) => {
    const part = {} as Pick<State, Key>
    for (const key of keys) part[key] = state[key]
    return part
  }
