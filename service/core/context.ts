import type { Clock } from '../../shared/clock.ts'
import type { IceServer, ServerFeatures } from '../../shared/frames/index.ts'
import type { Store } from '../store/store.ts'
import type { Domain } from './domain.ts'
import type { Peer } from './peers.ts'

export interface Settings {
  /** The folder of the journal; without one nothing is written. */
  dataDir?: string
  joinToken: string
  /** Whether a new account must open the mailed link before it can sign in. */
  requireVerification: boolean
  /** scrypt's N, a power of two. */
  passwordCost: number
  minVersion: string | null
  features: ServerFeatures
  iceServers: IceServer[]
  /** Where the storage is reached; known once the service listens. */
  origin: string
  /** `quotaBytes` and `dailyBytes` are each account's. */
  storage: { quotaBytes: number; dailyBytes: number; totalBytes: number; downloadLifeMs: number }
}

/** One running service, as every domain sees it. */
export interface Context {
  settings: Settings
  domains: readonly Domain[]
  store: Store
  peers: Set<Peer>
  /** Each of its timers runs in a transaction. */
  clock: Clock
  /** For ids and handle numbers, so that a seeded run repeats. Never for secrets. */
  random(): number
  log(line: string): void
}

export const newId = (ctx: Context, prefix: string): string =>
  prefix + Array.from({ length: 14 }, () => Math.floor(ctx.random() * 36).toString(36)).join('')
