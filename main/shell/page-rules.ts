import { isAbsolute, relative, sep } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseUrl } from '../../shared/server.ts'

// Never clipboard reading: pasting goes through the context menu's grant.
const PAGE_PERMISSIONS = ['media', 'display-capture', 'fullscreen', 'clipboard-sanitized-write', 'speaker-selection']

/** Node and the browser engine escape different characters of a path, and only the engine capitalises a drive. */
const plainPath = (url: URL) =>
  url.pathname
    .replace(/^\/[a-z]:/, (drive) => drive.toUpperCase())
    .replace(/%(?!2f|5c|25)([0-7][0-9a-f])/gi, (escaped) => decodeURIComponent(escaped))

/** A page server's whole origin is the page's own; of files only the page's file is. */
export function isSameDocument(address: string, own: URL): boolean {
  const url = parseUrl(address)
  if (url?.protocol !== own.protocol || url.host !== own.host) return false
  return own.protocol !== 'file:' || plainPath(url) === plainPath(own)
}

export function isFileIn(folder: string, address: string): boolean {
  try {
    const path = relative(folder, fileURLToPath(address))
    return !isAbsolute(path) && path.split(sep)[0] !== '..'
  } catch {
    return false
  }
}

export const isWebAddress = (address: string): boolean => /^https?:/i.test(address)

export const isPagePermission = (permission: string): boolean => PAGE_PERMISSIONS.includes(permission)
