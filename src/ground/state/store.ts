import { useState, useSyncExternalStore } from 'react'

/**
 * State that is current the moment it is changed, not only at the next draw. Frames arrive in bursts, and each must
 * see what the one before it did.
 */
export interface Store<State> {
  get(): State
  set(next: State): void
  /** Listeners are not called when `change` returns the same object. */
  update(change: (state: State) => State): void
  subscribe(listener: () => void): () => void
}

export function createStore<State>(initial: State): Store<State> {
  let state = initial
  const listeners = new Set<() => void>()

  const set = (next: State) => {
    if (Object.is(next, state)) return
    state = next
    for (const listener of [...listeners]) listener()
  }

  return {
    get: () => state,
    set,
    update: (change) => set(change(state)),
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}

export const useStore = <State>(store: Pick<Store<State>, 'get' | 'subscribe'>): State =>
  useSyncExternalStore(store.subscribe, store.get)

/** Made at the first draw and kept for the component's life. */
export const useOnce = <Value>(create: () => Value): Value => useState(create)[0]
