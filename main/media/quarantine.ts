// Received copies of what their sender unsent. For a week a report may read them, and nothing else can.
import { readFile } from 'node:fs/promises'
import { REPORT_EVIDENCE_UPLOAD_MAX_BYTES } from '../../shared/limits.ts'
import { isFile, move, remove, statOf, succeeds } from '../files/disk.ts'
import type { StoreParts } from './items.ts'
import { type ItemRef, keptInQuarantine, quarantineFileName } from './names.ts'

export function createQuarantine({ folders, clock }: StoreParts) {
  /** Moves the received copies here. One that can't be moved stays where it is, for the caller to remove. */
  async function hide(item: ItemRef, unsentAt: number): Promise<void> {
    for (const folder of ['received', 'unsorted'] as const) {
      const path = folders.pathOf(folder, item.name)
      if (!(await isFile(path))) continue
      await succeeds(folders.placeFor('quarantine', quarantineFileName(item, unsentAt)).then((to) => move(path, to)))
    }
  }

  /** The copy that was unsent last. */
  async function read(item: ItemRef | null): Promise<Uint8Array | null> {
    if (!item) return null
    const copies = (await folders.namesIn('quarantine')).flatMap((fileName) => {
      const kept = keptInQuarantine(fileName, clock.now())
      return kept?.name === item.name ? [{ path: folders.pathOf('quarantine', fileName), ...kept }] : []
    })
    const [newest] = copies.sort((a, b) => b.unsentAt - a.unsentAt)
    const status = newest && (await statOf(newest.path))
    if (!newest || !status?.isFile() || status.size > REPORT_EVIDENCE_UPLOAD_MAX_BYTES) return null
    return readFile(newest.path).catch(() => null)
  }

  async function sweepQuarantine(): Promise<void> {
    for (const fileName of await folders.namesIn('quarantine')) {
      if (!keptInQuarantine(fileName, clock.now())) await remove(folders.pathOf('quarantine', fileName))
    }
  }

  return { hide, read, sweepQuarantine }
}
