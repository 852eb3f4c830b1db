import { type Context, useContext } from 'react'
import type { ClientFrame, ServerFrame } from '../../../shared/frames/index.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'

/** Answers whether the frame was written to an open socket just now; otherwise it was queued, dropped or refused. */
export type Send = (frame: ClientFrame) => boolean

/** One domain's state, kept in step with the gateway. `handle` and `reset` stay the same functions for its life. */
export interface Slice<Api> {
  /** The same object until one of its fields changes. */
  api: Api
  handle(frame: ServerFrame): void
  reset(): void
  /** The stored queue was taken up again after a start. */
  restoreOutbox?(entries: readonly OutboxEntry[]): void
  /** These frames were given up and will never be sent. */
  outboxDropped?(entries: readonly OutboxEntry[]): void
}

/** The slice of a domain that isn't built yet: it holds nothing and hears nothing. */
export const inertSlice = <Api>(api: Api): Slice<Api> => ({ api, handle() {}, reset() {} })

/** Reads a domain's context on behalf of its accessor (`useDmsApi` …). */
export function useDomain<Api>(context: Context<Api | null>, accessorName: string): Api {
  const api = useContext(context)
  if (api === null) throw new Error(`${accessorName} used outside <GatewayProvider>`)
  return api
}
