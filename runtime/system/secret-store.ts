// AES-256-GCM under a key file that only its owner can read: as safe as the user-data folder, and no safer.
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { existsSync, linkSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { options } from '../options.ts'
import { ownPath } from '../paths.ts'
import { serve } from '../serve.ts'

const KEY_BYTES = 32
const NONCE_BYTES = 12
const TAG_BYTES = 16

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

function encrypt(text: string): Buffer {
  const nonce = randomBytes(NONCE_BYTES)
  const cipher = createCipheriv('aes-256-gcm', key(), nonce)
  return Buffer.concat([nonce, cipher.update(text, 'utf8'), cipher.final(), cipher.getAuthTag()])
}

function decrypt(sealed: Buffer): string {
  const decipher = createDecipheriv('aes-256-gcm', key(), sealed.subarray(0, NONCE_BYTES), { authTagLength: TAG_BYTES })
  decipher.setAuthTag(sealed.subarray(-TAG_BYTES))
  return Buffer.concat([decipher.update(sealed.subarray(NONCE_BYTES, -TAG_BYTES)), decipher.final()]).toString('utf8')
}

const isAvailable = () => secretStore.is !== 'missing'

export const safeStorage = serve<Electron.SafeStorage>('safeStorage', {
  isEncryptionAvailable: isAvailable,
  isAsyncEncryptionAvailable: async () => isAvailable(),
  getSelectedStorageBackend: () => (secretStore.is === 'plain-text' ? 'basic_text' : 'gnome_libsecret'),
  encryptStringAsync: async (text) => encrypt(text),
  decryptStringAsync: async (sealed) => ({ result: decrypt(sealed), shouldReEncrypt: false }),
})
