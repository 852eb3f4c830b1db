// Direct only over file channels and the main process's media store. The channel's code loads with the first session.
import { errorText } from '../../../../shared/errors.ts'
import { mediaOriginFor, storeExtFor } from '../../../../shared/media/store-names.ts'
import type { ConnectionApi } from '../../../ground/gateway/connection-context.ts'
import type { GatewayEnvironment } from '../../../ground/gateway/socket.ts'
import { onDirectPartialsCleared } from '../partials-cleared.ts'
import { directNameOf, rememberDirectName } from '../transport/direct-names.ts'
import type { DirectHostOptions, DirectItem } from '../transport/ports.ts'
import type { DirectTransfer } from './desktop-transfers.ts'
import type { DirectCallbacks, DirectHandle, DirectHost, MediaSession } from './host.ts'
import { createPartials } from './partials.ts'

type Deps = DirectHostOptions & Pick<ConnectionApi, 'getIceServers' | 'getSessionId'>
/**
 * `typeof import` is only a type, so naming the module here doesn't load it.
 */
type Start = (transfers: typeof import('./desktop-transfers.ts')) => DirectHandle

/**
 * Gives the caller a handle at once, while the module may still be loading. `start` runs later,
 * unless the handle was closed by then.
 */
function startOnceLoaded(start: Start, callbacks: DirectCallbacks): DirectHandle {
  let handle: DirectHandle | undefined
  let isClosed = false
  import('./desktop-transfers.ts')
    .then((transfers) => {
      if (!isClosed) handle = start(transfers)
    })
    .catch((error) => {
      console.warn('[direct] session failed to start:', errorText(error))
      // Also reached when `start` itself throws. A closed handle stays silent.
      if (!isClosed) callbacks.onError('connection')
    })
  return {
    close(options) {
      isClosed = true
      handle?.close(options)
    },
  }
}

/**
 * One `partials` serves every session of the host, so that a new receive, `hasLocal` and
 * `keptFraction` agree on what an earlier receive left behind.
 */
export function createDesktopDirectHost(deps: Deps, environment?: GatewayEnvironment): DirectHost {
  const { store, serverUrl, getSessionId } = deps
  const partials = createPartials(store)

  // Both sides of the store, the likelier one first. Sends and `hasLocal` fall back to the second;
  // a receive is filed under the first.
  const originsOf = ({ senderId }: DirectItem): DirectTransfer['origins'] =>
    mediaOriginFor(senderId, deps.selfId()) === 'own' ? ['own', 'received'] : ['received', 'own']

  // Runs once the code has loaded, so the name and ICE servers are those of that moment.
  // `getSessionId` is handed on as a function and can be read later still.
  function transferOf(session: MediaSession, callbacks: DirectCallbacks): DirectTransfer {
    // A session names the other end only when that is a device of this account.
    const peerUserId = (session.toOwn && deps.selfId()) || undefined
    const self = { name: deps.selfName(), iceServers: deps.getIceServers(), getSessionId }
    const room = { ...self, serverUrl, room: session.roomId, peerUserId }
    return { session, room, store, origins: originsOf(session), callbacks, environment }
  }

  return {
    async hasLocal(item) {
      // A receive of this item may be finishing right now, and the store could still answer that
      // it has nothing.
      await partials.whenSettled(item.mediaId)
      for (const origin of originsOf(item)) if (await store.has(item.mediaId, storeExtFor(item), origin)) return true
      return false
    },
    openSend: (session, name, callbacks) =>
      startOnceLoaded(({ startSend }) => startSend(transferOf(session, callbacks), name), callbacks),
    openReceive: (session, callbacks) =>
      startOnceLoaded(({ startReceive }) => startReceive(transferOf(session, callbacks), partials), callbacks),
    nameOf: directNameOf,
    rememberName: rememberDirectName,
    onReceived: deps.onReceived,
    // Half an item kept gives 0.5, nothing kept gives null.
    keptFraction: (mediaId) => partials.fractions.get(mediaId) ?? null,
    discardPartial: partials.discard,
    clearPartials: partials.clear,
    onPartialsCleared: (listener) =>
      onDirectPartialsCleared((mediaId) => {
        // Fractions go before the listener is told, so that one asking `keptFraction` in response
        // already gets null. No id means that all were cleared.
        if (mediaId) partials.fractions.delete(mediaId)
        else partials.fractions.clear()
        listener(mediaId)
      }),
  }
}
