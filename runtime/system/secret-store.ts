// Seals under a key file that only its owner can read: as safe as the user-data folder, and no safer.
import { randomBytes } from 'node:crypto'
import { existsSync, linkSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { setTimeout as sleep } from 'node:timers/promises'
import { options } from '../options.ts'
import { ownPath } from '../paths.ts'
import { serve } from '../serve.ts'
import { seal, unseal } from './sealing.ts'

const KEY_BYTES = 32
const STALL_POLL_MS = 10

export const secretStore = { is: options.secretStore ?? 'working' }

/** Written aside and linked into place, so that of two starters the first wins and neither reads half a key. */
function createKey(file: string) {
  const aside = `${file}.${process.pid}`
  writeFileSync(aside, randomBytes(KEY_BYTES), { mode: 0o600, flush: true })
  try {
    linkSync(aside, file)
  } catch (error) {
    if (!existsSync(file)) throw error
  } finally {
    rmSync(aside)
  }
}

function key(): Buffer {
  if (secretStore.is === 'missing') throw new Error('Encryption is not available.')
  if (secretStore.is === 'plain-text') return Buffer.alloc(KEY_BYTES)
  const file = ownPath('secret-store.key')
  if (!existsSync(file)) createKey(file)
  const stored = readFileSync(file)
  if (stored.length !== KEY_BYTES) throw new Error(`${file} is damaged`)
  return stored
}

const isAvailable = () => secretStore.is !== 'missing'

export const safeStorage = serve<Electron.SafeStorage>('safeStorage', {
  isEncryptionAvailable: isAvailable,
  isAsyncEncryptionAvailable: async () => isAvailable(),
  getSelectedStorageBackend: () => (secretStore.is === 'plain-text' ? 'basic_text' : 'gnome_libsecret'),
  async encryptStringAsync(text) {
    while (secretStore.is === 'stalled') await sleep(STALL_POLL_MS)
    return seal(key(), text)
  },
  decryptStringAsync: async (sealed) => ({ result: unseal(key(), sealed), shouldReEncrypt: false }),
})
