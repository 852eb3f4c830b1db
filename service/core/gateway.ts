import { errorText } from '../../shared/errors.ts'
import { isRecord, parseJson } from '../../shared/json.ts'
import { MAX_FRAME_BYTES } from '../../shared/limits.ts'
import type { Context } from './context.ts'
import { dismiss, domainsFor, type Peer } from './peers.ts'

/** Carries text to one client: a WebSocket, or a test's two functions. */
export interface Wire {
  send(text: string): void
  close(): void
}

/** Carries that client's text to the gateway. */
export interface Link {
  receive(text: string): void
  /** Ends the link from either side; a second call does nothing. Clean: the client said goodbye, and wasn't cut off. */
  close(wasClean?: boolean): void
}

const FRAME_TYPE = /^[a-z0-9-]{1,64}$/

function handlersOf(ctx: Context, isBot: boolean) {
  const handlers = domainsFor(ctx, isBot).flatMap(({ frames = [] }) => frames)
  return new Map(handlers.map(({ type }) => [type, handlers.filter((handler) => handler.type === type)]))
}

/** A socket is a bot's from the hello on that carries a bot's token. */
const isFromBot = ({ caller }: Peer, frame: unknown) => (caller ? caller.isBot : isRecord(frame) && 'botToken' in frame)

export function createGateway(ctx: Context): (wire: Wire) => Link {
  const { transact, afterCommit } = ctx.store
  /** A frame that goes to many is written out once. */
  const texts = new WeakMap<object, string>()
  const [forPeople, forBots] = [handlersOf(ctx, false), handlersOf(ctx, true)]

  function dispatch(peer: Peer, frame: unknown) {
    const type = isRecord(frame) ? frame.type : undefined
    if (typeof type !== 'string' || !FRAME_TYPE.test(type)) return ctx.log('ignored a frame without a type')
    try {
      const handlers = (isFromBot(peer, frame) ? forBots : forPeople).get(type) ?? []
      const handler =
        handlers.find(({ wants }) => isRecord(frame) && wants?.(frame)) ?? handlers.findLast(({ wants }) => !wants)
      const outcome = handler?.take(ctx, peer, frame) ?? 'unknown type'
      if (outcome !== 'handled') ctx.log(`ignored "${type}": ${outcome}`)
    } catch (error) {
      ctx.log(`"${type}" failed: ${errorText(error)}`)
    }
  }

  return (wire) => {
    const peer: Peer = {
      send(frame) {
        if (!ctx.peers.has(peer)) return
        const text = texts.get(frame) ?? JSON.stringify(frame)
        texts.set(frame, text)
        afterCommit(() => wire.send(text))
      },
      close(wasClean = false) {
        if (!ctx.peers.delete(peer)) return
        transact(() => {
          dismiss(ctx, peer)
          peer.onEnd?.(wasClean)
        })
        afterCommit(() => wire.close())
      },
    }
    ctx.peers.add(peer)
    return {
      close: peer.close,
      receive(text) {
        if (!ctx.peers.has(peer)) return
        if (Buffer.byteLength(text) > MAX_FRAME_BYTES) peer.close()
        else transact(() => dispatch(peer, parseJson(text)))
      },
    }
  }
}
