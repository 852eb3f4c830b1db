import type { ClientFrame, ClientFrameOf, ServerFeatures } from '../../shared/frames/index.ts'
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
  /** A bot's connection meets only what stands here; everything above is for people. */
  forBots?: Pick<Domain, 'frames' | 'greet' | 'farewell'>
}

interface FrameHandler {
  type: string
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
    take(ctx, { caller }, frame) {
      if (!caller) return 'not signed in'
      if (!fits(frame)) return 'malformed'
      handle(ctx, caller, frame)
      return 'handled'
    },
  }
}

/** A frame that any socket may send, signed in or not. */
export function onAnySocket<Fields>(
  type: ClientFrame['type'],
  shape: Shape<Fields>,
  handle: (ctx: Context, peer: Peer, frame: Fields) => void,
): FrameHandler {
  const fits = shaped(shape)
  return {
    type,
    take(ctx, peer, frame) {
      if (!fits(frame)) return 'malformed'
      handle(ctx, peer, frame)
      return 'handled'
    },
  }
}
