// A domain that doesn't exist yet has its contract in its own folder, made of these.
import type { ComponentType } from 'react'

/** `null` until the screen is built. While it is `null`, no button leads to it. */
export type LaterScreen<Props> = ComponentType<Props> | null

export const laterScreen = <Props>(): LaterScreen<Props> => null

/** Stands in for an action of a domain that isn't built. No screen can call it yet. */
export function notBuilt(): never {
  throw new Error('this part of the program does not exist yet')
}
