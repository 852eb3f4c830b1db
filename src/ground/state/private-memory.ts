// What holds a person's words outside any slice: caches that load on first use, and menus that stand above the root.
import { useEffect } from 'react'

const forgetters = new Set<() => void>()

export function forgetAtSignOut(forget: () => void): () => void {
  forgetters.add(forget)
  return () => void forgetters.delete(forget)
}

function forgetAll() {
  for (const forget of forgetters) forget()
}

/** For the root. It runs once the person's screens are gone, so that none of them puts anything back. */
export function useForgetAtSignOut(selfId: string | null): void {
  useEffect(() => (selfId ? forgetAll : undefined), [selfId])
}
