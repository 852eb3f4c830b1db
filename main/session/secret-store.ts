import type { SafeStorage } from 'electron'
import { errorText } from '../../shared/errors.ts'

/** The operating system's keychain. */
export interface SecretStore {
  isAvailable(): Promise<boolean>
  encrypt(text: string): Promise<Buffer>
  /** Null when these bytes will never decrypt. Fails when the store can't tell just now. */
  decrypt(bytes: Buffer): Promise<string | null>
}

export type PlatformStorage = Pick<
  SafeStorage,
  'isAsyncEncryptionAvailable' | 'getSelectedStorageBackend' | 'encryptStringAsync' | 'decryptStringAsync'
>

/** The platform's error when the key exists but is not accessible, as with a locked keyring. */
const PASSING_FAILURE = /temporarily unavailable/i

/** The prefix of what Linux encrypted with the fixed password. On other systems the same prefix means a real key. */
const FIXED_PASSWORD_MARK = 'v10'

export function platformSecretStore(storage: PlatformStorage, platform: NodeJS.Platform): SecretStore {
  /**
   * Without a keyring, Linux "encrypts" with a password that everybody knows. So it does when the person leaves the
   * keyring locked, and then still names the keyring as its backend.
   */
  async function usesFixedPassword(): Promise<boolean> {
    if (platform !== 'linux') return false
    if (storage.getSelectedStorageBackend() === 'basic_text') return true
    return storage.encryptStringAsync('probe').then(
      (sealed) => sealed.toString('latin1').startsWith(FIXED_PASSWORD_MARK),
      () => true,
    )
  }

  const isAvailable = async () =>
    (await storage.isAsyncEncryptionAvailable().catch(() => false)) && !(await usesFixedPassword())
  const open = async (bytes: Buffer) => (await storage.decryptStringAsync(bytes)).result

  /** The bytes count as corrupt only if they fail again right after a test text was decrypted. */
  async function retryAfterProbe(bytes: Buffer): Promise<string | null> {
    await open(await storage.encryptStringAsync('probe'))
    try {
      return await open(bytes)
    } catch (error) {
      if (PASSING_FAILURE.test(errorText(error))) throw error
      return null
    }
  }

  return {
    isAvailable,
    encrypt: (text) => storage.encryptStringAsync(text),
    async decrypt(bytes) {
      if (!(await isAvailable())) throw new Error('OS keychain unavailable')
      return open(bytes).catch(() => retryAfterProbe(bytes))
    },
  }
}
