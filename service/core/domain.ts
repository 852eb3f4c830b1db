import type { ClientFrame, ClientFrameOf, ServerFeatures } from '../../shared/frames/index.ts'
import type { RoomClientFrame } from '../../shared/frames/room.ts'
import { type Check, type Shape, shaped } from './check.ts'
import type { Context } from './context.ts'
import type { Route } from './http.ts'
import type { Caller, Peer } from './peers.ts'

/** What one domain adds to the service. `domains.ts` lists them. */
export interface Domain {
  features?: ServerFeatures
  frames?: FrameHandler[]
  routes?: Route[]
  /** Right after "auth-ok": the place to send lists and running states. */
  greet?(ctx: Context, caller: Caller): void
  /** The connection closed, or its login ended. */
  farewell?(ctx: Context, caller: Caller): void
  /** A login was signed out, revoked or has expired, whether it is connected or not. */
  loginEnded?(ctx: Context, sessionId: string, reason: string): void
  /** The person signed out everywhere else, or set a new password. */
  othersLockedOut?(ctx: Context, userId: string): void
  /** What `otherId` is to this person has changed: a friend, a request, a block or nothing. */
  relationChanged?(ctx: Context, userId: string, otherId: string): void
  rooms?: RoomKeeper
  /** A bot's connection meets only what stands here; everything above is for people. */
  forBots?: Pick<Domain, 'frames' | 'greet' | 'farewell'>
}

export interface RoomAsk {
  roomId: string
  userId: string
  sessionId: string
  /** The accounts that are inside, also those whose socket was cut a moment ago. */
  presentIds: string[]
}

export type Admission =
  | { ok: false; reason?: string }
  | {
      ok: true
      capacity?: number
      /** Asked at each request for remote control. */
      mayControl?(): boolean
    }

interface RoomGuests {
  has(userId: string): boolean
  /** Someone was rung in. That gives them no right which they lack. */
  invite?(userId: string): void
}

/** Says who may enter a domain's rooms on the relay. A room that no domain answers for admits nobody. */
export interface RoomKeeper {
  /** Returns undefined for a room that isn't this domain's. */
  admit?(ctx: Context, ask: RoomAsk): Admission | undefined
  /** Only for this domain's rooms: who may be there, as far as rings and call reports go. */
  guestsOf?(ctx: Context, roomId: string): RoomGuests | undefined
  /** Asked only when every `admit` returned undefined: for the rooms that clients name themselves. */
  admitToUnclaimed?(ctx: Context, ask: RoomAsk): Admission | undefined
  /** That person's last socket has left the room, and isn't expected back. Called for every room. */
  onLeft?(ctx: Context, roomId: string, userId: string): void
}

interface FrameHandler {
  type: string
  /** The fields that it reads, each with its check. */
  shape: Readonly<Record<string, Check<unknown>>>
  /** Set where another handler takes the remaining frames of this type. */
  wants?(frame: Record<string, unknown>): boolean
  take(ctx: Context, peer: Peer, frame: unknown): 'handled' | 'malformed' | 'not signed in'
}

/** A frame of someone who is signed in. The handler can read only the fields that `shape` has checked. */
export function on<Type extends ClientFrame['type'], Field extends keyof ClientFrameOf<Type>>(
  type: Type,
  shape: { [Name in Field]: Check<ClientFrameOf<Type>[Name]> },
  handle: (ctx: Context, caller: Caller, frame: NoInfer<Pick<ClientFrameOf<Type>, Field>>) => void,
): FrameHandler {
  const fits = shaped<{ [Name in Field]: ClientFrameOf<Type>[Name] }>(shape)
  return {
    type,
    shape,
    take(ctx, { caller }, frame) {
      if (!caller) return 'not signed in'
      if (!fits(frame)) return 'malformed'
      handle(ctx, caller, frame)
      return 'handled'
    },
  }
}

/** Handlers that take some frames of a type from the domain that has that type. */
export const insteadWhen = (wants: FrameHandler['wants'], handlers: FrameHandler[]): FrameHandler[] =>
  handlers.map((handler) => ({ ...handler, wants }))

/** A frame that any socket may send, signed in or not. */
export function onAnySocket<Fields>(
  type: (ClientFrame | RoomClientFrame)['type'],
  shape: Shape<Fields>,
  handle: (ctx: Context, peer: Peer, frame: Fields) => void,
): FrameHandler {
  const fits = shaped(shape)
  return {
    type,
    shape,
    take(ctx, peer, frame) {
      if (!fits(frame)) return 'malformed'
      handle(ctx, peer, frame)
      return 'handled'
    },
  }
}
