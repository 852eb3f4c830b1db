// The service for tests, in the test's process, with controls and faults. `main.ts` is the plain program.
import type { Link, Wire } from './core/gateway.ts'
import { type Listener, listen } from './core/listen.ts'
import { type CoreOptions, createCore, listenAndLoad } from './create.ts'
import { type Controls, createControls } from './testing/controls/index.ts'
import { type Faults, withFaults } from './testing/faults.ts'
import { type SecretLies, secretLies } from './testing/secret-lies.ts'

export type { Link } from './core/gateway.ts'
export type { TestAccount } from './testing/controls/accounts.ts'

export interface MemoryService extends Controls {
  faults: Faults
  lies: SecretLies
  /** A connection without a socket; null when refused. `wire` is called synchronously. */
  connect(wire: Wire): Link | null
}

export interface Service extends MemoryService {
  /** The address to give a client: ws://127.0.0.1:<port> */
  url: string
  httpUrl: string
  port: number
  /** Cuts every connection, frees the port and rewrites the journal. The state stays, for `reopen`. */
  close(): Promise<void>
  /** Comes back on the same port. */
  reopen(): Promise<void>
}

function assemble(options: CoreOptions) {
  const core = createCore({ passwordCost: 16, ...options })
  const { front, faults } = withFaults(core.ctx, core.front)
  const service: MemoryService = {
    ...createControls(core.ctx),
    faults,
    lies: secretLies(core.ctx, faults),
    connect: (wire) => front.accept()?.(wire) ?? null,
  }
  return { service, front, ctx: core.ctx }
}

/** With a manual clock and a seeded `random`, a run on it repeats exactly. */
export const createMemoryService = (options: Omit<CoreOptions, 'dataDir'> = {}): MemoryService =>
  assemble(options).service

export async function startService({ port = 0, ...options }: CoreOptions & { port?: number } = {}): Promise<Service> {
  const { service, front, ctx } = assemble(options)
  const first = await listenAndLoad(front, ctx, port)
  let listener: Listener | undefined = first
  return {
    ...service,
    url: `ws://127.0.0.1:${first.port}`,
    httpUrl: `http://127.0.0.1:${first.port}`,
    port: first.port,
    async close() {
      const closing = listener?.close()
      listener = undefined
      await closing
      if (closing) ctx.store.compact()
    },
    async reopen() {
      listener ??= await listen(front, first.port)
    },
  }
}
