import { useEffect } from 'react'
import { useLatest } from '../state/latest.ts'
import { type Source, withActions } from '../state/source.ts'
import { useOnce } from '../state/store.ts'
import { createGatewayChannel, type GatewayChannel } from './channel.ts'
import { createGatewayConnection } from './connection.ts'
import type { ConnectionApi } from './connection-context.ts'
import type { ConnectionHost } from './connection-host.ts'
import type { GatewayEnvironment } from './socket.ts'

export interface ConnectionOptions extends ConnectionHost {
  serverUrl: string | null
  /** Raised at every sign-in and every sign-out by the person. */
  authEpoch: number
  /** Read at the first draw only. */
  environment?: GatewayEnvironment
}

export const useGatewayChannel = (): GatewayChannel => useOnce(createGatewayChannel)

/** After sleep, a locked screen or a change of network, a socket often still reads as open while it is dead. */
function onWake(probe: () => void): () => void {
  const stopWaking = window.palvorin?.onWoke(probe)
  window.addEventListener('online', probe)
  return () => {
    stopWaking?.()
    window.removeEventListener('online', probe)
  }
}

/** Connects afresh for each address and sign-in. Always returns the same source. */
export function useGatewayConnection(channel: GatewayChannel, options: ConnectionOptions): Source<ConnectionApi> {
  const { serverUrl, authEpoch, environment } = options
  const host = useLatest(options)
  const connection = useOnce(() => createGatewayConnection(channel, () => host.current, environment))

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new sign-in starts a new epoch at the same address
  useEffect(() => connection.startEpoch(serverUrl), [connection, serverUrl, authEpoch])
  useEffect(() => connection.stop, [connection])
  useEffect(() => onWake(() => channel.gwRef.current?.verifyLiveness()), [channel])

  const { state, getIceServers, getSessionId } = connection
  const hasUnsentActions = () => channel.plainRef.current?.holdsActions ?? false
  return useOnce(() => withActions(state, { getIceServers, getSessionId, hasUnsentActions }))
}
