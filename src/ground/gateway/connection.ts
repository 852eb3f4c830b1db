import type { IceServer, ServerFeatures } from '../../../shared/frames/index.ts'
import { createStore, type Store } from '../state/store.ts'
import type { GatewayChannel } from './channel.ts'
import type { ConnectionHost } from './connection-host.ts'
import { Epoch, type EpochOwner } from './epoch.ts'
import { guarded } from './guarded.ts'
import { type GatewayEnvironment, SYSTEM_ENVIRONMENT } from './socket.ts'

const PRESENCE_TRUST_GRACE_MS = 3000 // a quick reconnect shouldn't turn every friend grey
const NO_FEATURES: ServerFeatures = {}

export interface ConnectionState {
  features: ServerFeatures
  authed: boolean
  /** Screens show who is online only while this holds. */
  presenceLive: boolean
  /** The server takes no client below `minVersion`. The login stands. */
  updateRequired: { minVersion: string } | null
}

interface GatewayConnection {
  state: Pick<Store<ConnectionState>, 'get' | 'subscribe'>
  getIceServers(): IceServer[]
  getSessionId(): string | null
  /** Ends the running epoch, empties every slice, and connects afresh when there is an address. */
  startEpoch(serverUrl: string | null): void
  stop(): void
}

/** What outlives the epochs of a page's connection: the state that screens read, and the ICE servers. */
export function createGatewayConnection(
  channel: GatewayChannel,
  host: () => ConnectionHost,
  environment: GatewayEnvironment = SYSTEM_ENVIRONMENT,
): GatewayConnection {
  const state = createStore<ConnectionState>({
    features: NO_FEATURES,
    authed: false,
    presenceLive: false,
    updateRequired: null,
  })
  let iceServers = [...host().adapter.stunServers]
  let sessionId: string | null = null
  let epoch: Epoch | null = null
  let cancelPresenceGrace = () => {}

  const change = (fields: Partial<ConnectionState>) => state.update((before) => ({ ...before, ...fields }))

  const setFeatures = (features?: ServerFeatures) => {
    const next = features ?? NO_FEATURES
    if (next !== state.get().features) change({ features: next })
  }

  const loseAuthentication = () => {
    if (!state.get().authed) return
    cancelPresenceGrace = environment.clock.after(PRESENCE_TRUST_GRACE_MS, () => change({ presenceLive: false }))
    change({ authed: false })
  }

  const owner: EpochOwner = {
    channel,
    host,
    environment,
    setFeatures,
    loseAuthentication,
    authenticate(frame) {
      channel.selfIdRef.current = frame.self.id
      sessionId = frame.sessionId ?? null
      cancelPresenceGrace()
      change({ features: frame.features ?? NO_FEATURES, authed: true, presenceLive: true, updateRequired: null })
    },
    forgetAccount() {
      channel.selfIdRef.current = null
      sessionId = null
      setFeatures()
      loseAuthentication()
    },
    resetSlices() {
      for (const reset of host().syncs.resets) guarded('resetting a slice', reset)
    },
    requireUpdate(minVersion) {
      loseAuthentication()
      if (state.get().updateRequired?.minVersion !== minVersion) change({ updateRequired: { minVersion } })
    },
    setTurnServers(turnServers) {
      iceServers = [...host().adapter.stunServers, ...turnServers]
    },
  }

  const endEpoch = () => {
    epoch?.end()
    epoch = null
  }

  return {
    state,
    getIceServers: () => iceServers,
    getSessionId: () => sessionId,
    startEpoch(serverUrl) {
      endEpoch()
      owner.resetSlices()
      owner.forgetAccount()
      if (!serverUrl) return
      if (state.get().updateRequired) change({ updateRequired: null })
      epoch = new Epoch(serverUrl, owner)
      epoch.start()
    },
    stop() {
      endEpoch()
      cancelPresenceGrace()
      if (state.get().presenceLive) change({ authed: false, presenceLive: false })
    },
  }
}
