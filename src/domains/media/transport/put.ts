// One PUT of a whole object to the address that a grant named.
import { abortError } from './abort.ts'

/** The platform sets these itself. */
const FORBIDDEN_PUT_HEADERS = /^(content-length|host|connection|(content-)?transfer-encoding|expect|date)$/i

export type PutHeaders = Readonly<Record<string, string>>

/**
 * The pattern ignores case and must match the whole name: "Content-Length" is dropped, while
 * "Content-Type" stays.
 */
const sendable = (headers: PutHeaders) => Object.entries(headers).filter(([name]) => !FORBIDDEN_PUT_HEADERS.test(name))

export async function putCiphertext(url: string, headers: PutHeaders, body: Blob, signal?: AbortSignal): Promise<void> {
  const { ok, status } = await fetch(url, { method: 'PUT', headers: sendable(headers), body, signal })
  // `fetch` also resolves for an answer such as 403, so the status has to be turned into an error
  // here.
  if (!ok) throw new Error(`PUT ${status}`)
}

function setHeaders(request: XMLHttpRequest, headers: PutHeaders) {
  for (const [name, value] of sendable(headers)) {
    // `setRequestHeader` throws on a malformed name or value. Catching it per header lets the
    // others, and the upload itself, go on.
    try {
      request.setRequestHeader(name, value)
    } catch {
      console.warn(`[media] the header ${name} can't be sent`)
    }
  }
}

/** With progress, which `fetch` doesn't report. */
export function xhrPut(
  url: string,
  headers: PutHeaders,
  body: Blob,
  onProgress?: (loaded: number, total: number) => void,
  signal?: AbortSignal,
): Promise<void> {
  return new Promise((resolve, reject) => {
    // A signal that has already fired won't fire again, so the listener below would miss it.
    if (signal?.aborted) return reject(abortError())
    const request = new XMLHttpRequest()
    const abort = () => request.abort()
    // Headers can be set only after `open` and before `send`.
    request.open('PUT', url)
    setHeaders(request, headers)
    request.upload.onprogress = ({ lengthComputable, loaded, total }) => {
      // When the length isn't computable, `total` is 0 and no fraction could be made of it.
      if (lengthComputable) onProgress?.(loaded, total)
    }
    request.onload = () =>
      request.status >= 200 && request.status < 300 ? resolve() : reject(new Error(`PUT ${request.status}`))
    request.onerror = () => reject(new Error('network error'))
    request.onabort = () => reject(abortError())
    // Follows success, error and abort alike, so a signal that outlives the request keeps no
    // listener from it.
    request.onloadend = () => signal?.removeEventListener('abort', abort)
    signal?.addEventListener('abort', abort)
    request.send(body)
  })
}
