import type { GatewayClient } from './client.ts'
import type { PlainOutbox } from './plain-outbox.ts'
import type { Send } from './slice.ts'

/** The slices' way to whichever connection is current. It outlives all of them, and none of its members changes. */
export interface GatewayChannel {
  gwRef: { current: GatewayClient | null }
  plainRef: { current: PlainOutbox | null }
  /** Null until the server has said who is signed in. */
  selfIdRef: { current: string | null }
  send: Send
  /** The person discarded this send: it isn't written again. */
  forgetSend(nonce: string): void
  awaitLive(timeoutMs: number): Promise<boolean>
  isLive(): boolean
  lastInboundAt(): number | null
}

export function createGatewayChannel(): GatewayChannel {
  const gwRef: GatewayChannel['gwRef'] = { current: null }
  const plainRef: GatewayChannel['plainRef'] = { current: null }
  const write: Send = (frame) => gwRef.current?.send(frame) ?? false
  return {
    gwRef,
    plainRef,
    selfIdRef: { current: null },
    send: (frame) => plainRef.current?.send(frame, write) ?? write(frame),
    forgetSend: (nonce) => plainRef.current?.forget(nonce),
    awaitLive: (timeoutMs) => gwRef.current?.awaitLive(timeoutMs) ?? Promise.resolve(false),
    isLive: () => gwRef.current?.isLive ?? false,
    lastInboundAt: () => gwRef.current?.lastInboundAt() ?? null,
  }
}
