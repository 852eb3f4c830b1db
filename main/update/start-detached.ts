import { spawn } from 'node:child_process'
import { once } from 'node:events'

/** The process outlives us. Some refusals are thrown at once, the others fail the promise. */
export function startDetached(path: string, args: readonly string[]): Promise<void> {
  const child = spawn(path, args, { detached: true, stdio: 'ignore' })
  child.unref()
  return once(child, 'spawn').then(() => {})
}
