import { useEffect } from 'react'
import type { OutboxEntry } from '../../shared/outbox.ts'
import type { MuteSink } from '../domains/conversations/index.ts'
import { desktopMediaHosts } from '../domains/media/index.ts'
import { desktopAdapter, outboxDropSink } from '../ground/gateway/desktop-adapter.ts'
import {
  type ConnectionOptions,
  useGatewayChannel,
  useGatewayConnection,
} from '../ground/gateway/use-gateway-connection.ts'
import { applyServerMutes, registerMuteSync, setMuteFromServer } from '../ground/prefs/index.ts'
import { useForeground } from '../ground/state/foreground.ts'
import { useStable } from '../ground/state/latest.ts'
import { useOnce } from '../ground/state/store.ts'
import { countDroppedActions, type DroppedActions } from './dropped-actions.ts'
import { type GatewayEvents, useGatewaySyncs } from './syncs.ts'

export interface GatewayCallbacks extends GatewayEvents, Pick<ConnectionOptions, 'onUnconfirmed'> {
  onOutboxDrop?(dropped: DroppedActions): void
}

type GatewayOptions = GatewayCallbacks & Omit<ConnectionOptions, 'adapter' | 'syncs'>

const prefsMuteSink: MuteSink = {
  applyAll: applyServerMutes,
  applyOne: setMuteFromServer,
  register(sendMute) {
    registerMuteSync(sendMute)
    return () => registerMuteSync(null)
  },
}

/** Runs the connection and returns each domain's source. It subscribes to none of them, so no frame redraws it. */
export function useGateway(options: GatewayOptions) {
  useOutboxDropSink((entries) => options.onOutboxDrop?.(countDroppedActions(entries)))
  const channel = useGatewayChannel()
  const foreground = useForeground()
  const isFocused = useStable(() => foreground)
  const mediaHosts = useOnce(desktopMediaHosts)
  const { apis, syncs } = useGatewaySyncs(channel, { ...options, ...mediaHosts, isFocused, muteSink: prefsMuteSink })
  const connection = useGatewayConnection(channel, { ...options, adapter: desktopAdapter, syncs })

  return { ...apis, connection, awaitLive: channel.awaitLive }
}

/** What one action pushes out of a full queue is told in one notice. */
function useOutboxDropSink(onDrop: (entries: readonly OutboxEntry[]) => void): void {
  const sink = useStable(onDrop)
  useEffect(() => {
    const dropped: OutboxEntry[] = []
    outboxDropSink.current = (entries) => {
      if (dropped.length === 0) queueMicrotask(() => sink(dropped.splice(0)))
      dropped.push(...entries)
    }
    return () => {
      outboxDropSink.current = null
    }
  }, [sink])
}
