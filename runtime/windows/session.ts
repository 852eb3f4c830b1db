/*
 * Keeps the program's permission and screen sharing handlers, and puts the requests of pages to
 * them. The setters of `defaultSession` fill the one `handlers` object, which is read anew at each
 * request, so a handler set later counts from the next request on and null takes it away. Without
 * a handler, permissions are granted but screen sharing is refused.
 */
import type { MediaType } from '../bridge/messages.ts'
import { serveEmitter } from '../events.ts'
import { serve } from '../serve.ts'

type RequestHandler = Parameters<Electron.Session['setPermissionRequestHandler']>[0]
type CheckHandler = Parameters<Electron.Session['setPermissionCheckHandler']>[0]
type DisplayHandler = Parameters<Electron.Session['setDisplayMediaRequestHandler']>[0]
type Requested = Parameters<NonNullable<RequestHandler>>[1]
type Checked = Parameters<NonNullable<CheckHandler>>[1]

const handlers: { request?: RequestHandler; check?: CheckHandler; display?: DisplayHandler } = {}

/**
 * Holds requests only; checks and screen sharing leave no entry here.
 */
export const permissionRequests: { permission: string; granted: boolean }[] = []

export const session = serve<typeof Electron.Session>('session', {
  defaultSession: serveEmitter<Electron.Session>('session.defaultSession', {
    setPermissionRequestHandler: (request) => void Object.assign(handlers, { request }),
    setPermissionCheckHandler: (check) => void Object.assign(handlers, { check }),
    setDisplayMediaRequestHandler: (display) => void Object.assign(handlers, { display }),
    // There is no spell checker here.
    setSpellCheckerDictionaryDownloadURL: () => {},
  }),
})

const asker = (contents: Electron.WebContents) => ({ requestingUrl: contents.getURL(), isMainFrame: true })

function originOf(contents: Electron.WebContents) {
  const { protocol, host } = new URL(contents.getURL())
  return `${protocol}//${host}/`
}

/** Electron grants everything to a program without a handler. */
export async function requestPermission(contents: Electron.WebContents, permission: string, mediaTypes?: MediaType[]) {
  // The handler may call `answer` at once or much later, and only its first call counts. Until
  // then the request stays open.
  const granted = await new Promise<boolean>((answer) => {
    if (!handlers.request) return answer(true)
    handlers.request(contents, permission as Requested, answer, {
      ...asker(contents),
      ...(mediaTypes && { mediaTypes }),
    })
  })
  // Entries stand in the order of the answers, which can differ from that of the requests.
  permissionRequests.push({ permission, granted })
  return granted
}

export const checkPermission = (contents: Electron.WebContents, permission: string): boolean =>
  handlers.check?.(contents, permission as Checked, originOf(contents), asker(contents)) ?? true

/** Whether the program picked a source. What is then shared is always the whole screen. */
export const requestDisplayMedia = (contents: Electron.WebContents, audioRequested: boolean) =>
  new Promise<boolean>((answer) => {
    if (!handlers.display) return answer(false)
    const request = { frame: contents.mainFrame, securityOrigin: originOf(contents), userGesture: true }
    // Only a picked video source counts: a callback with no streams, or with audio alone, resolves
    // to false.
    handlers.display({ ...request, videoRequested: true, audioRequested }, (streams) => answer(Boolean(streams?.video)))
  })
