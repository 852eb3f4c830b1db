import { OFFICIAL_SERVICE } from '../../session/login-record.ts'
import type { VaultStore } from './types.ts'

/**
 * One service's part of the store. User ids mean something only at one service, and any server can answer with those of
 * another. The official service's keys stand bare.
 */
export function storeOfService(store: VaultStore, service: string): VaultStore {
  if (service === OFFICIAL_SERVICE) return store
  const prefix = `${service} `
  return {
    get: (key) => store.get(prefix + key),
    keys: async () =>
      (await store.keys()).filter((key) => key.startsWith(prefix)).map((key) => key.slice(prefix.length)),
    write: (changes) => store.write(changes.map(([key, value]) => [prefix + key, value])),
    setAsideUnreadable: () => store.setAsideUnreadable(),
  }
}
