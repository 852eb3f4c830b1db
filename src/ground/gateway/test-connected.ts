import type { ConnectionApi } from './connection-context.ts'

/** A connection over which all is well, with a server that offers nothing. */
export const CONNECTED: ConnectionApi = {
  authed: true,
  presenceLive: true,
  features: {},
  updateRequired: null,
  getIceServers: () => [],
  getSessionId: () => null,
  hasUnsentActions: () => false,
}
