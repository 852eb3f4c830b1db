/*
 * Binds two sealed queues to one folder and one source of the current owner; they differ only in
 * their rules. Gateway entries are capped and can be merged, while the secret queue is a single
 * record, kept whole or not at all. A load has to come before the saves that belong to it, because
 * a save is stored under the owner of the last load, and after a clear it is dropped.
 */
import { join } from 'node:path'
import { isRecord } from '../../shared/json.ts'
import { capPersistedOutbox, type OutboxEntry, SECRET_OUTBOX_MAX_CHARS } from '../../shared/outbox.ts'
import { OwnedQueue, type QueueRules } from './owned-queue.ts'
import type { SecretStore } from './secret-store.ts'

// What is in a queue is the page's business: it checks the entries when it restores them.
const GATEWAY_RULES: QueueRules<OutboxEntry[]> = {
  storable: (value) => (Array.isArray(value) && value.length > 0 ? capPersistedOutbox(value) : null),
  merge: (unseen, own) => capPersistedOutbox([...unseen, ...own]),
  deletesStale: false,
  warnings: {
    noStore: '[outbox] OS keychain unavailable — not persisting queued messages',
    failed: '[outbox] could not persist queue:',
  },
}

const SECRET_RULES: QueueRules<object> = {
  // Too large a queue is refused whole, never trimmed, and the null makes the queue delete its
  // previous file unless that holds something the page never saw.
  storable: (value) => (isRecord(value) && JSON.stringify(value).length <= SECRET_OUTBOX_MAX_CHARS ? value : null),
  deletesStale: true,
  maxFileChars: 2 * SECRET_OUTBOX_MAX_CHARS,
  warnings: {
    noStore: '[outbox] OS keychain unavailable — not persisting unsent secret messages',
    failed: '[outbox] could not persist the secret queue:',
  },
}

export type OutboxFiles = ReturnType<typeof createOutboxFiles>

/** What the page couldn't send yet: gateway frames, and secret messages. */
export function createOutboxFiles(folder: string, store: SecretStore, currentOwner: () => Promise<string | null>) {
  const gateway = new OwnedQueue(join(folder, 'outbox.json'), store, GATEWAY_RULES, currentOwner)
  const secret = new OwnedQueue(join(folder, 'secret-outbox.json'), store, SECRET_RULES, currentOwner)

  return {
    load: async () => (await gateway.load()) ?? [],
    save(entries: unknown) {
      // Anything but an array leaves the file as it is, whereas an empty array counts as a save
      // and removes the stored queue.
      if (Array.isArray(entries)) gateway.save(entries)
    },
    loadSecret: () => secret.load(),
    saveSecret: (queue: unknown) => secret.save(queue),
    clear: () => Promise.all([gateway.clear(), secret.clear()]),
    isBusy: () => gateway.isBusy() || secret.isBusy(),
    settled: () => Promise.all([gateway.settled(), secret.settled()]),
  }
}
