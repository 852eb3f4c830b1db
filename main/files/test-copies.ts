import { vi } from 'vitest'
import { createSavedCopies, type SaveDesktop } from './saved-copies.ts'

/** A person who picks `target` in every save dialog. */
export function playedCopies(target: string) {
  const desktop = { askForPath: vi.fn<SaveDesktop['askForPath']>(async () => target), showInFolder: vi.fn() }
  return { desktop, copies: createSavedCopies({ ...desktop, platform: 'linux' }) }
}
