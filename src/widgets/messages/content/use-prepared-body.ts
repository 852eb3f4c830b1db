import { startTransition, useEffect, useState } from 'react'
import { isBodyPrepared, prepareBody } from '../../../domains/markup/index.ts'

/** The body once it can be drawn without a wait; until then the one before it, or none. */
export function usePreparedBody(body: string): string | undefined {
  const [shown, setShown] = useState(() => (isBodyPrepared(body) ? body : undefined))
  if (shown !== body && isBodyPrepared(body)) setShown(body)

  useEffect(() => {
    if (shown === body) return
    let wanted = true
    // As a transition, a large drawing gives way to the keyboard.
    prepareBody(body).then(() => wanted && startTransition(() => setShown(body)))
    return () => {
      wanted = false
    }
  }, [body, shown])

  return shown
}
