// Where received files were saved, so that they can be shown in their folder after a restart.
import { dirname } from 'node:path'
import type { Clock } from '../../shared/clock.ts'
import { isRecord, parseJson } from '../../shared/json.ts'
import { log } from '../log.ts'
import { pathlessErrorText } from '../pathless-error.ts'
import { createChain } from '../session/chain.ts'
import { readStateFile, writeStateFile } from '../state-file.ts'
import { statOf } from './disk.ts'

const RECEIPT_STORE_VERSION = 1
const RECEIPT_CAP = 500
const RECEIPT_KEY_RE = /^[A-Za-z0-9_-]{1,128}$/

interface FileReceipt {
  transferId: string
  path: string
  at: number
}

const isReceiptId = (id: unknown): id is string => typeof id === 'string' && RECEIPT_KEY_RE.test(id)

function parseReceipts(stored: unknown): FileReceipt[] {
  if (!isRecord(stored) || stored.v !== RECEIPT_STORE_VERSION || !Array.isArray(stored.items)) return []
  const byId = new Map<string, FileReceipt>()
  for (const { transferId, path, at } of stored.items.filter(isRecord)) {
    const sound = isReceiptId(transferId) && typeof path === 'string' && path !== '' && typeof at === 'number'
    if (sound && Number.isFinite(at) && !byId.has(transferId)) byId.set(transferId, { transferId, path, at })
  }
  return [...byId.values()].sort((a, b) => b.at - a.at).slice(0, RECEIPT_CAP)
}

async function loadReceipts(file: string): Promise<FileReceipt[]> {
  const read = await readStateFile(file)
  return read.at === 'text' ? parseReceipts(parseJson(read.text)) : []
}

export type Receipts = ReturnType<typeof createReceipts>

export function createReceipts(file: string, clock: Clock) {
  const changes = createChain()
  /** Newest first. */
  let loaded: Promise<FileReceipt[]> | undefined

  function list() {
    loaded ??= loadReceipts(file)
    return loaded
  }

  /** A list that can't be written still counts for this run. */
  const mutate = (change: (receipts: FileReceipt[]) => FileReceipt[]) =>
    changes
      .run(async () => {
        const items = change(await list())
        loaded = Promise.resolve(items)
        await writeStateFile(file, JSON.stringify({ v: RECEIPT_STORE_VERSION, items }))
      })
      .catch((error) => log('warn', `file receipts not written: ${pathlessErrorText(error)}`))

  return {
    ids: async (): Promise<string[]> => (await list()).map(({ transferId }) => transferId),

    async record(transferId: unknown, path: string): Promise<void> {
      if (!isReceiptId(transferId)) {
        return log('warn', `file receipt skipped — unusable transfer id (${typeof transferId})`)
      }
      await mutate((receipts) => {
        const others = receipts.filter((receipt) => receipt.transferId !== transferId)
        return [{ transferId, path, at: clock.now() }, ...others].slice(0, RECEIPT_CAP)
      })
    },

    /** Null when the file isn't there. The receipt stays while its folder is missing too: the drive may come back. */
    async find(transferId: unknown): Promise<string | null> {
      const found = (await list()).find((receipt) => receipt.transferId === transferId)
      if (!found) return null
      if (await statOf(found.path)) return found.path
      if (await statOf(dirname(found.path))) await mutate((receipts) => receipts.filter((receipt) => receipt !== found))
      return null
    },
  }
}
