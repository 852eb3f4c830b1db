// An item is written under another name and moved into place when it is whole, since a file that is there counts as
// downloaded.
import { randomUUID } from 'node:crypto'
import { move, remove } from '../files/disk.ts'
import type { Folders } from './folders.ts'
import type { PlacedItem } from './names.ts'

export const unsentError = () => new Error('media was unsent')

export type Filing = ReturnType<typeof createFiling>

/** Begins by removing what the last run left half written. */
export function createFiling(folders: Folders) {
  const swept = remove(folders.pathOf('staging'))

  return {
    async stagingPath(): Promise<string> {
      await swept
      return folders.placeFor('staging', `${randomUUID()}.part`)
    },

    /** Asks `isUnsent` after the move too, since an unsend may have come during it. */
    async file(part: string, { mediaId, name, origin }: PlacedItem, isUnsent: (mediaId: string) => boolean) {
      const path = await folders.placeFor(origin, name)
      if (isUnsent(mediaId)) throw unsentError()
      await move(part, path)
      if (!isUnsent(mediaId)) return
      await remove(path)
      throw unsentError()
    },
  }
}
