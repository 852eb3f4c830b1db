import { derived } from './source.ts'
import { createStore } from './store.ts'

/** A flag that is set for as long as anyone holds it. `hold` returns the function that lets go. */
export function createHolds() {
  const holders = createStore<readonly symbol[]>([])
  return {
    held: derived([holders], () => holders.get().length > 0),
    hold(): () => void {
      const holder = Symbol()
      holders.update((all) => [...all, holder])
      return () => holders.update((all) => all.filter((each) => each !== holder))
    },
  }
}
