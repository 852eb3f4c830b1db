import { BUILD_SETTINGS } from './build-settings.ts'

export const PRODUCTION_SERVER_URL = BUILD_SETTINGS.productionServerUrl
/** A second address of the same service, for networks that can't reach the first. */
export const RELAY_SERVER_URL = BUILD_SETTINGS.relayServerUrl
const OFFICIAL_SERVER_URLS = [PRODUCTION_SERVER_URL, RELAY_SERVER_URL] as const
export const SIGNALING_URL = PRODUCTION_SERVER_URL

export const STUN_SERVERS = BUILD_SETTINGS.stunUrls.map((urls) => ({ urls }))
/** Tells the service that a request comes from one of our builds. It identifies no person. */
export const JOIN_TOKEN = BUILD_SETTINGS.joinToken
/** Pictures under these paths are loaded from the server in use, whatever host their address names. */
export const SERVER_MEDIA_PATH = /^\/(avatars|bot-avatars|community-icons)\//

const LOOPBACK_HOSTS = ['localhost', '127.0.0.1', '::1', '[::1]']
const PRIVATE_IPV4 = /^(10\.\d{1,3}|192\.168|172\.(1[6-9]|2\d|3[01]))\.\d{1,3}\.\d{1,3}$/

const asWeb = (address: string) => address.replace(/^ws/i, 'http')

export const parseUrl = (text: string): URL | null => (URL.canParse(text) ? new URL(text) : null)

export const httpBase = (serverUrl: string): string => asWeb(serverUrl).replace(/\/+$/, '')

/** The empty text when the address has no web origin. */
export function httpOriginOf(serverUrl: string): string {
  const url = parseUrl(httpBase(serverUrl.trim()))
  return url?.protocol === 'http:' || url?.protocol === 'https:' ? url.origin : ''
}

export function isOfficialServer(serverUrl: string): boolean {
  const origin = httpOriginOf(serverUrl)
  return origin !== '' && OFFICIAL_SERVER_URLS.some((official) => httpOriginOf(official) === origin)
}

/** For display: the address itself when it has no host. */
export const hostOf = (address: string): string => parseUrl(asWeb(address))?.host || address

/** Only these hosts may be reached without TLS. */
export const isLocalOrPrivateHost = (host: string): boolean => LOOPBACK_HOSTS.includes(host) || PRIVATE_IPV4.test(host)
