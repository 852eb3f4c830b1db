import { parseUrl } from '../../shared/server.ts'

// Never clipboard reading: pasting goes through the context menu's grant.
const PAGE_PERMISSIONS = [
  'media',
  'display-capture',
  'fullscreen',
  'clipboard-sanitized-write',
  'speaker-selection',
  // For a server, or the other side of a call, on this machine or in its own network.
  'local-network',
  'loopback-network',
  'local-network-access',
]

/** A page server's whole origin counts as the page's own; on the program's scheme only the page's path does. */
export function isSameDocument(address: string, own: URL): boolean {
  const url = parseUrl(address)
  if (url?.protocol !== own.protocol || url.host !== own.host) return false
  return isWebAddress(own.href) || url.pathname === own.pathname
}

export const isWebAddress = (address: string): boolean => /^https?:/i.test(address)

export const isPagePermission = (permission: string): boolean => PAGE_PERMISSIONS.includes(permission)
