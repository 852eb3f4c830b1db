/*
 * Puts the service together: settings, store, context, gateway and router first, then the port and
 * the journal. `createCore` opens nothing, so its `front` can be driven without a socket;
 * `listenAndLoad` takes the `front` and `ctx` it returned, binds the port and only then loads the
 * store.
 */
import { join } from 'node:path'
import { type Clock, systemClock } from '../shared/clock.ts'
import { MINUTE_MS } from '../shared/days.ts'
import { errorText } from '../shared/errors.ts'
import { JOIN_TOKEN } from '../shared/server.ts'
import type { Context, Settings } from './core/context.ts'
import { createGateway } from './core/gateway.ts'
import { createRouter } from './core/http.ts'
import { type Front, type Listener, listen } from './core/listen.ts'
import { DOMAINS } from './domains.ts'
import { createStore, type Store } from './store/store.ts'

export interface CoreOptions extends Partial<Settings> {
  clock?: Clock
  random?: () => number
  log?: (line: string) => void
}

const GIB = 2 ** 30

/**
 * The spread copies own properties only, so a clock passed in must carry `now` itself and not
 * inherit it from a class.
 */
const withTransactions = (clock: Clock, { transact }: Store): Clock => ({
  ...clock,
  after: (ms, run) => clock.after(ms, () => transact(run)),
  every: (ms, run) => clock.every(ms, () => transact(run)),
})

/** The whole service, without a port and with its journal not yet read. */
export function createCore(options: CoreOptions): { ctx: Context; front: Front } {
  const { clock = systemClock, random = Math.random, log = () => {}, ...chosen } = options
  // `chosen` comes last and replaces whole values: a `storage` that is passed must name all four
  // limits, and `features` are not merged with those of the domains.
  const settings: Settings = {
    joinToken: JOIN_TOKEN,
    requireVerification: false,
    passwordCost: 2 ** 15,
    minVersion: null,
    features: Object.assign({}, ...DOMAINS.map((domain) => domain.features)),
    iceServers: [],
    origin: 'http://127.0.0.1',
    storage: { quotaBytes: 2 * GIB, dailyBytes: 4 * GIB, totalBytes: 50 * GIB, downloadLifeMs: 15 * MINUTE_MS },
    ...chosen,
  }
  const store = createStore({
    file: settings.dataDir && join(settings.dataDir, 'journal.jsonl'),
    now: clock.now,
    onCommitFailed(error) {
      log(`could not save, and stops: ${errorText(error)}`)
      return process.exit(1)
    },
  })
  // Domains get the wrapped clock, so what their timers change is part of a transaction.
  const ctx: Context = {
    settings,
    domains: DOMAINS,
    store,
    peers: new Set(),
    clock: withTransactions(clock, store),
    random,
    log,
  }
  const connect = createGateway(ctx)
  return { ctx, front: { accept: () => connect, respond: createRouter(ctx) } }
}

/** Takes the port first: a second copy that can't start must not rewrite the journal of the running one. */
export async function listenAndLoad(front: Front, { store, settings }: Context, port: number): Promise<Listener> {
  const listener = await listen(front, port)
  settings.origin += `:${listener.port}`
  try {
    store.load()
    return listener
  } catch (error) {
    // Frees the port and stops the ping timer, which would otherwise keep the process alive after
    // a failed load.
    await listener.close()
    throw error
  }
}
