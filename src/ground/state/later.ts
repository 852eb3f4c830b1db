// A domain that doesn't exist yet has its contract in its own folder, made of these.
import type { ComponentType } from 'react'

/** `null` until the screen is built. Whoever would open it offers no way there meanwhile. */
export type LaterScreen<Props> = ComponentType<Props> | null

export const laterScreen = <Props>(): LaterScreen<Props> => null

/** An operation on things of which there are none yet, so that nothing can reach it. */
export function notBuilt(): never {
  throw new Error('this part of the program does not exist yet')
}
