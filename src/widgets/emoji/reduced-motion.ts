import { useSyncExternalStore } from 'react'

const query = typeof matchMedia === 'function' ? matchMedia('(prefers-reduced-motion: reduce)') : undefined

function subscribe(changed: () => void) {
  query?.addEventListener('change', changed)
  return () => query?.removeEventListener('change', changed)
}

export const prefersReducedMotion = (): boolean => query?.matches ?? false

export const useReducedMotion = (): boolean => useSyncExternalStore(subscribe, prefersReducedMotion)
