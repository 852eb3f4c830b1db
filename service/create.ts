import { join } from 'node:path'
import { type Clock, systemClock } from '../shared/clock.ts'
import { JOIN_TOKEN } from '../shared/server.ts'
import type { Context, Settings } from './core/context.ts'
import { createGateway } from './core/gateway.ts'
import { createRouter } from './core/http.ts'
import type { Front } from './core/listen.ts'
import { openStore } from './core/store.ts'
import { DOMAINS } from './domains.ts'

export interface CoreOptions extends Partial<Settings> {
  /** Where the state file lies; without it nothing is written. */
  dataDir?: string
  clock?: Clock
  random?: () => number
  log?: (line: string) => void
}

/** The whole service, short of a port. */
export function createCore(options: CoreOptions): { ctx: Context; front: Front } {
  const { dataDir, clock = systemClock, random = Math.random, log = () => {}, ...chosen } = options
  const settings: Settings = {
    joinToken: JOIN_TOKEN,
    requireVerification: false,
    passwordCost: 2 ** 15,
    minVersion: null,
    features: Object.assign({}, ...DOMAINS.map((domain) => domain.features)),
    iceServers: [],
    ...chosen,
  }
  const store = openStore(dataDir && join(dataDir, 'service.json'), log)
  const ctx: Context = { settings, domains: DOMAINS, store, peers: new Set(), clock, random, log }
  const connect = createGateway(ctx)
  return { ctx, front: { accept: () => connect, respond: createRouter(ctx) } }
}
