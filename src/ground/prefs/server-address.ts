import {
  httpOriginOf,
  isLocalOrPrivateHost,
  parseUrl,
  SERVER_MEDIA_PATH,
  SIGNALING_URL,
} from '../../../shared/server.ts'

/** What is wrong with an address, or `null` when it may be used. */
export function validateServerUrl(typed: string): string | null {
  const address = typed.trim()
  if (!address) return 'Enter a server URL.'
  const url = parseUrl(address)
  if (!url) return 'Enter a valid ws:// or wss:// URL.'
  if (url.protocol !== 'ws:' && url.protocol !== 'wss:') return 'The server URL must start with ws:// or wss://.'
  if (url.protocol === 'ws:' && !isLocalOrPrivateHost(url.hostname)) {
    return 'Plaintext ws:// is only allowed on a local network — use wss:// for a public server.'
  }
  return null
}

/** A picture that the service hosts is loaded from `serverUrl`, whichever host its address names. */
export function serverMediaUrl(pictureUrl: string, serverUrl: string): string {
  const url = parseUrl(pictureUrl)
  if (!url || !/^https?:$/.test(url.protocol) || !SERVER_MEDIA_PATH.test(url.pathname)) return pictureUrl
  const origin = httpOriginOf(serverUrl)
  return origin ? origin + url.pathname + url.search : pictureUrl
}

let connected = SIGNALING_URL

export function setMediaServer(serverUrl: string): void {
  connected = serverUrl
}

export const serverPictureUrl = (pictureUrl: string): string => serverMediaUrl(pictureUrl, connected)
