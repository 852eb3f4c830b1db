/*
 * Builds two queues of sign-outs that share the post and the clock and differ in where their text
 * lives: a sealed file, or memory that ends with the process. The file's results are turned into
 * the errors that a QueueStore promises.
 */
import { join } from 'node:path'
import type { Clock } from '../../shared/clock.ts'
import { memoryQueueStore, PendingSignOuts, type PostLogout, type QueueStore } from './pending-sign-outs.ts'
import { sealedFile } from './sealed-file.ts'
import type { SecretStore } from './secret-store.ts'

export interface SignOutQueues {
  /** Outlives the process: for remembered logins. */
  kept: PendingSignOuts
  /** For logins that were never on disk, and whatever the disk won't take. */
  thisRun: PendingSignOuts
}

function pendingSignOutStore(folder: string, store: SecretStore): QueueStore {
  const file = sealedFile(join(folder, 'pending-sign-outs.json'), store, {
    marker: { enc: true },
    // The text passes unchecked because PendingSignOuts filters the entries itself.
    parse: (text) => text,
    keepWhenBad: true,
  })

  return {
    async read() {
      const read = await file.read()
      // Null would mean an empty queue, and `holds` would then answer false instead of failing.
      if (read.at === 'unreadable') throw new Error(read.error)
      return read.at === 'value' ? read.value : null
    },
    async write(text) {
      if (text === null) return file.remove()
      const written = await file.write(text, { failed: '[auth] could not persist a sign-out:' })
      // This error is what makes `record` answer false.
      if (!written) throw new Error('sign-out not stored')
    },
  }
}

export const createSignOutQueues = (
  folder: string,
  store: SecretStore,
  postLogout: PostLogout,
  clock: Clock,
): SignOutQueues => ({
  kept: new PendingSignOuts(pendingSignOutStore(folder, store), postLogout, clock),
  thisRun: new PendingSignOuts(memoryQueueStore(), postLogout, clock),
})
