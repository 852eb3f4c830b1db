import { errorText } from '../../../../shared/errors.ts'

interface Listeners<Args extends unknown[]> {
  subscribe(listener: (...args: Args) => void): () => void
  notify(...args: Args): void
}

/** A listener that throws is logged after `complaint`, and the others still run. */
export function createListeners<Args extends unknown[] = []>(complaint: string): Listeners<Args> {
  const listeners = new Set<(...args: Args) => void>()
  return {
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    notify(...args) {
      for (const listener of [...listeners]) {
        try {
          listener(...args)
        } catch (error) {
          console.warn(complaint, errorText(error))
        }
      }
    },
  }
}
