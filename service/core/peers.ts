import type { ServerFrame, ServerFrameOf } from '../../shared/frames/index.ts'
import type { RoomServerFrame } from '../../shared/frames/room.ts'
import type { Frozen } from '../store/frozen.ts'
import type { Context } from './context.ts'
import type { Domain } from './domain.ts'

/** One open socket. */
export interface Peer {
  /** The frame leaves once the running transaction is on the disk. */
  send(frame: Frozen<ServerFrame> | RoomServerFrame): void
  close(wasClean?: boolean): void
  /** Set for a socket that is in a room. */
  onEnd?(wasClean: boolean): void
  /** From the client's hello; absent until then. */
  appVersion?: string
  caller?: Caller
}

/** A socket that is signed in. */
export interface Caller {
  /** For a bot, the bot's id. */
  userId: string
  isBot?: boolean
  sessionId: string
  platform: string
  rotatesTokens: boolean
  /** A device signs it to claim this connection for secret chats. */
  secretNonce?: string
  speaksSecretV2?: boolean
  /** The flags that were true in the hello: what this client can show. */
  claims?: ReadonlySet<string>
  /** Hashes of the tokens pushed on this socket and not yet acknowledged, oldest first. */
  tokenOffers: string[]
  send(frame: Frozen<ServerFrame>): void
}

export const callersOf = (ctx: Context, userId: string): Caller[] =>
  [...ctx.peers].flatMap(({ caller }) => (caller?.userId === userId ? [caller] : []))

/** That login's newest connection. */
export const callerAt = (ctx: Context, sessionId: string): Caller | undefined =>
  [...ctx.peers].findLast(({ caller }) => caller?.sessionId === sessionId)?.caller

/** The people and bots that have a connection. */
export const connectedIds = (ctx: Context): Set<string> =>
  new Set([...ctx.peers].flatMap(({ caller }) => caller?.userId ?? []))

export const domainsFor = ({ domains }: Context, isBot = false): readonly Domain[] =>
  isBot ? domains.flatMap(({ forBots }) => forBots ?? []) : domains

/** To every connection of that person. */
export function sendTo(ctx: Context, userId: string, frame: Frozen<ServerFrame>): void {
  for (const caller of callersOf(ctx, userId)) caller.send(frame)
}

export function admit(
  ctx: Context,
  peer: Peer,
  caller: Caller,
  authOk: Frozen<ServerFrameOf<'auth-ok' | 'bot-ready'>>,
): void {
  peer.caller = caller
  peer.send(authOk)
  for (const domain of domainsFor(ctx, caller.isBot)) domain.greet?.(ctx, caller)
}

/** Signs the socket out. It stays open, and is sent nothing private any more. */
export function dismiss(ctx: Context, peer: Peer): void {
  const { caller } = peer
  if (!caller) return
  peer.caller = undefined
  for (const domain of domainsFor(ctx, caller.isBot)) domain.farewell?.(ctx, caller)
}
