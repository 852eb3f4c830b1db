import type { SecretStore } from '../../session/secret-store.ts'

/** For tests in which two processes share a store. */
export const plainKeychain: SecretStore = {
  isAvailable: async () => true,
  encrypt: async (text) => Buffer.from(text),
  decrypt: async (bytes) => bytes.toString(),
}
