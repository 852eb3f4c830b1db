// The end of an account on this page: a sign-out, by the person or the server, or another person's sign-in. The slices
// end with their connection; everything else that belongs to the person registers here.
import { useEffect } from 'react'
import { useStable } from './latest.ts'

const forgetters = new Set<() => void>()

export function forgetAtSignOut(forget: () => void): () => void {
  forgetters.add(forget)
  return () => void forgetters.delete(forget)
}

function forgetAll() {
  for (const forget of forgetters) {
    try {
      forget()
    } catch (error) {
      reportError(error) // and the others still forget
    }
  }
}

/** For what lives as long as its component. `end` also runs when that goes. */
export function useEndWithAccount(end: () => void): void {
  const endNow = useStable(end)
  useEffect(() => {
    const stop = forgetAtSignOut(endNow)
    return () => {
      stop()
      endNow()
    }
  }, [endNow])
}

/**
 * For the one who knows who is signed in; `login` is null while nobody is. It runs once the person's screens are gone,
 * so that none of them puts anything back.
 */
export function useForgetAtSignOut(login: string | null): void {
  useEffect(() => (login ? forgetAll : undefined), [login])
}
