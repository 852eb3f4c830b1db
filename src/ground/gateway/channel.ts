import type { ClientFrame } from '../../../shared/frames/index.ts'
import type { GatewayClient } from './client.ts'
import type { PlainOutbox } from './plain-outbox.ts'
import type { Send } from './slice.ts'

export type Expected = <Frame extends ClientFrame>(frame: Frame) => Frame

/** The slices' way to whichever connection is current. It outlives all of them, and none of its members changes. */
export interface GatewayChannel {
  gwRef: { current: GatewayClient | null }
  plainRef: { current: PlainOutbox | null }
  /** Null until the server has said who is signed in. */
  selfIdRef: { current: string | null }
  send: Send
  /** The person discarded this send: it isn't written again. */
  forgetSend(nonce: string): void
  /** Returns the frame with the values that the server will hold once everything that was changed here has arrived. */
  expected: Expected
  awaitLive(timeoutMs: number): Promise<boolean>
  isLive(): boolean
  lastInboundAt(): number | null
}

export function createGatewayChannel(): GatewayChannel {
  const gwRef: GatewayChannel['gwRef'] = { current: null }
  const plainRef: GatewayChannel['plainRef'] = { current: null }
  return {
    gwRef,
    plainRef,
    selfIdRef: { current: null },
    send: (frame) => gwRef.current?.send(frame) ?? false,
    forgetSend: (nonce) => plainRef.current?.forget(nonce),
    expected: (frame) => plainRef.current?.expected(frame) ?? frame,
    awaitLive: (timeoutMs) => gwRef.current?.awaitLive(timeoutMs) ?? Promise.resolve(false),
    isLive: () => gwRef.current?.isLive ?? false,
    lastInboundAt: () => gwRef.current?.lastInboundAt() ?? null,
  }
}
