// Received copies of what their sender unsent. For a week a report may read them, and nothing else can.
import type { Stats } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { REPORT_EVIDENCE_UPLOAD_MAX_BYTES } from '../../shared/limits.ts'
import { move, remove, statOf, succeeds } from '../files/disk.ts'
import type { StoreParts } from './items.ts'
import { type ItemRef, keptInQuarantine, quarantineFileName } from './names.ts'

const canBeReported = (status: Stats | null) =>
  status?.isFile() === true && status.size <= REPORT_EVIDENCE_UPLOAD_MAX_BYTES

export function createQuarantine({ folders, clock }: StoreParts) {
  /** Moves the received copies here that a report can read. Any other stays where it is, for the caller to remove. */
  async function hide(item: ItemRef, unsentAt: number): Promise<void> {
    for (const folder of ['received', 'unsorted'] as const) {
      const path = folders.pathOf(folder, item.name)
      if (!canBeReported(await statOf(path))) continue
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
    if (!newest || !canBeReported(await statOf(newest.path))) return null
    return readFile(newest.path).catch(() => null)
  }

  async function sweepQuarantine(): Promise<void> {
    for (const fileName of await folders.namesIn('quarantine')) {
      if (!keptInQuarantine(fileName, clock.now())) await remove(folders.pathOf('quarantine', fileName))
    }
  }

  return { hide, read, sweepQuarantine }
}
