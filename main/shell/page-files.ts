// The pages are served from a scheme of their own. To a page that is a file, every file on the machine is of its own
// origin, and no request filter sees what its workers load.
import { readFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { parseUrl } from '../../shared/server.ts'

export const PAGE_SCHEME = 'palvorin-app'
/** The page's local storage belongs to this origin: changing it loses every preference. */
export const PAGE_ORIGIN = `${PAGE_SCHEME}://page`

/** No separator, drive, stream or escape, and no leading dot, so a path of such names stays inside its folder. */
const PLAIN_NAME = /^[\w@+~-][\w@+~.-]*$/

const CONTENT_TYPES: Record<string, string> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.wasm': 'application/wasm',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
}

/** A worker does not inherit the page's content policy; it gets the one that comes with its script. */
const WORKER_POLICY =
  "default-src 'none'; script-src 'self' 'wasm-unsafe-eval'; connect-src 'self' blob: data: wss: ws: https: http:"

function fileAt(folder: string, address: string): string | null {
  const url = parseUrl(address)
  if (!url || `${url.protocol}//${url.host}` !== PAGE_ORIGIN) return null
  const names = url.pathname.split('/').slice(1)
  return names.every((name) => PLAIN_NAME.test(name)) ? join(folder, ...names) : null
}

/** The response to a request on the page's scheme: a file of that folder, or 404. */
export async function servePageFile(folder: string, address: string): Promise<Response> {
  const file = fileAt(folder, address)
  const bytes = file && (await readFile(file).catch(() => null))
  if (!file || !bytes) return new Response(null, { status: 404 })
  const extension = extname(file)
  const headers = new Headers({ 'content-type': CONTENT_TYPES[extension] ?? 'application/octet-stream' })
  if (extension === '.js') headers.set('content-security-policy', WORKER_POLICY)
  return new Response(bytes, { headers })
}
