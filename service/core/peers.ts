import type { ServerFrame, ServerFrameOf } from '../../shared/frames/index.ts'
import type { Context } from './context.ts'

/** One open socket. */
export interface Peer {
  send(frame: ServerFrame): void
  close(): void
  /** What its hello said; absent before one. */
  appVersion?: string
  caller?: Caller
}

/** A socket that has proved whom it speaks for. */
export interface Caller {
  userId: string
  sessionId: string
  platform: string
  rotatesTokens: boolean
  /** Hashes of the tokens pushed on this socket and not yet acknowledged, oldest first. */
  tokenOffers: string[]
  send(frame: ServerFrame): void
}

export const callersOf = (ctx: Context, userId: string): Caller[] =>
  [...ctx.peers].flatMap(({ caller }) => (caller?.userId === userId ? [caller] : []))

/** To every connection of that person. */
export function sendTo(ctx: Context, userId: string, frame: ServerFrame): void {
  for (const caller of callersOf(ctx, userId)) caller.send(frame)
}

export function admit(ctx: Context, peer: Peer, caller: Caller, authOk: ServerFrameOf<'auth-ok'>): void {
  peer.caller = caller
  peer.send(authOk)
  for (const domain of ctx.domains) domain.greet?.(ctx, caller)
}

/** From here on the socket speaks for nobody and hears nothing private; it stays open. */
export function dismiss(ctx: Context, peer: Peer): void {
  const { caller } = peer
  if (!caller) return
  peer.caller = undefined
  for (const domain of ctx.domains) domain.farewell?.(ctx, caller)
}
