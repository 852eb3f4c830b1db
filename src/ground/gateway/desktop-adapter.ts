import type { Bridge } from '../../../bridge/api.ts'
import { DESKTOP_DRAWN_KINDS } from '../../../shared/media/attachments.ts'
import { JOIN_TOKEN, STUN_SERVERS } from '../../../shared/server.ts'
import type { GatewayAdapter } from './adapter.ts'
import type { OnOutboxDrop } from './plain-outbox.ts'

const MEDIA_DIRECT_CLAIM = 'direct' // items that travel only from device to device

/** Filled by the page's root while it is mounted, to tell the person what was given up. */
export const outboxDropSink: { current: OnOutboxDrop | null } = { current: null }

const overBridge = (bridge: Bridge): Partial<GatewayAdapter> => ({
  getSessionToken: (serverUrl) => bridge.auth.getToken(serverUrl),
  onSessionToken: async (token, serverUrl) => (await bridge.auth.storeRotatedToken(token, serverUrl)) === true,
  getAppVersion: () => bridge.getAppVersion(),
  getDeviceLabel: () => bridge.getDeviceLabel(),
  onUpdateAvailable() {
    bridge.checkForUpdate().catch((error) => console.warn('[gateway] asking for an update check failed', error))
  },
  outbox: {
    load: async () => (await bridge.outbox.load()) ?? [],
    save: (entries) => bridge.outbox.save(entries),
  },
})

/** Without a bridge: no account, no token rotation, and a queue in memory only. */
export const createDesktopAdapter = (bridge: Bridge | undefined): GatewayAdapter => ({
  getSessionToken: async () => null,
  mediaKinds: [...DESKTOP_DRAWN_KINDS, MEDIA_DIRECT_CLAIM],
  drawsLongText: true,
  joinToken: JOIN_TOKEN,
  stunServers: STUN_SERVERS,
  platform: 'desktop',
  onOutboxDrop: (entries) => outboxDropSink.current?.(entries),
  ...(bridge && overBridge(bridge)),
})

export const desktopAdapter = createDesktopAdapter(window.palvorin)
