import { useEffect } from 'react'
import type { OutboxEntry } from '../../shared/outbox.ts'
import type { MuteSink } from '../domains/conversations/index.ts'
import { desktopAdapter, outboxDropSink } from '../ground/gateway/desktop-adapter.ts'
import { countDroppedActions, type DroppedActions } from '../ground/gateway/dropped-actions.ts'
import {
  type ConnectionOptions,
  useGatewayChannel,
  useGatewayConnection,
} from '../ground/gateway/use-gateway-connection.ts'
import { useWakeLiveness } from '../ground/gateway/use-wake-liveness.ts'
import { applyServerMutes, registerMuteSync, setMuteFromServer } from '../ground/prefs/index.ts'
import { useForeground } from '../ground/state/foreground.ts'
import { useStable } from '../ground/state/latest.ts'
import type { GatewayDomains } from './contexts.tsx'
import { type GatewayEvents, useGatewaySyncs } from './syncs.ts'

export interface GatewayCallbacks extends GatewayEvents {
  onOutboxDrop?(dropped: DroppedActions): void
}

type GatewayOptions = GatewayCallbacks & Omit<ConnectionOptions, 'adapter' | 'syncs'>

export type Gateway = ReturnType<typeof useGateway>

const prefsMuteSink: MuteSink = {
  applyAll: applyServerMutes,
  applyOne: setMuteFromServer,
  register(sendMute) {
    registerMuteSync(sendMute)
    return () => registerMuteSync(null)
  },
}

/** The domains over one connection, on the desktop: flat for the root, and as `domains` for the screens' contexts. */
export function useGateway(options: GatewayOptions) {
  useOutboxDropSink((entries) => options.onOutboxDrop?.(countDroppedActions(entries)))
  const channel = useGatewayChannel()
  const foreground = useForeground()
  const isFocused = useStable(() => foreground)
  const { apis, syncs } = useGatewaySyncs(channel, { ...options, isFocused, muteSink: prefsMuteSink })
  const connection = useGatewayConnection(channel, { ...options, adapter: desktopAdapter, syncs })
  useWakeLiveness(channel.gwRef)

  const domains: GatewayDomains = { ...apis, connection }
  return {
    ...apis.friends,
    ...apis.calls,
    ...apis.dms,
    ...apis.groups,
    ...apis.communities,
    ...apis.events,
    ...apis.files,
    ...apis.media,
    ...apis.direct,
    ...apis.sessions,
    ...apis.bots,
    ...apis.ai,
    ...apis.conversations,
    ...connection,
    awaitLive: channel.awaitLive,
    domains,
  }
}

function useOutboxDropSink(onDrop: (entries: readonly OutboxEntry[]) => void): void {
  const sink = useStable(onDrop)
  useEffect(() => {
    outboxDropSink.current = sink
    return () => {
      outboxDropSink.current = null
    }
  }, [sink])
}
