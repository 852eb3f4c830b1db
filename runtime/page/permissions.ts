// The protocol reports no permission prompts, so each call that needs one asks the program's handlers here.
import type { MediaType } from '../bridge/messages.ts'
import type { Line } from './line.ts'

/**
 * Resolves when the permission is granted and throws the denial otherwise, so a caller awaits it
 * and then goes on to the real call.
 */
type Demand = (permission: string, mediaTypes?: MediaType[]) => Promise<void>

interface DesktopConstraints {
  mandatory?: { chromeMediaSource?: string; maxWidth?: number; maxHeight?: number; maxFrameRate?: number }
}

const denial = () => new DOMException('Permission denied', 'NotAllowedError')

function guardMedia(line: Line, demand: Demand) {
  const devices = navigator.mediaDevices
  // Kept and bound before the prototypes are replaced; the replacements would otherwise call
  // themselves.
  const getUserMedia = devices.getUserMedia.bind(devices)
  const getDisplayMedia = devices.getDisplayMedia.bind(devices)
  // A kind set to false or left out is not asked for: audio false with a video object gives just
  // video.
  const wanted = (kinds: DisplayMediaStreamOptions) => (['audio', 'video'] as const).filter((kind) => kinds[kind])

  MediaDevices.prototype.getUserMedia = async (constraints = {}) => {
    const desktop = (constraints.video as DesktopConstraints | undefined)?.mandatory
    const sharing = desktop?.chromeMediaSource === 'desktop'
    // Constraints that name the desktop as source ask for the screen, not for the camera.
    await demand(sharing ? 'display-capture' : 'media', wanted(constraints))
    if (!sharing) return getUserMedia(constraints)
    const { maxWidth, maxHeight, maxFrameRate } = desktop
    // Goes to the kept original, so the display-media question below isn't asked here. A maxWidth
    // of 1280 becomes a width of at most 1280.
    return getDisplayMedia({ video: { width: { max: maxWidth }, height: { max: maxHeight }, frameRate: maxFrameRate } })
  }

  MediaDevices.prototype.getDisplayMedia = async (options = {}) => {
    // Video counts as wanted unless the page says otherwise, so a call without options asks for
    // video.
    await demand('display-capture', wanted({ video: true, ...options }))
    // The permission alone isn't enough: a second answer must grant the capture itself, and a
    // false one looks to the page like a denial.
    if (!(await line.ask({ about: 'display-media', audio: Boolean(options.audio) }))) throw denial()
    return getDisplayMedia(options)
  }
}

function guardClipboard(line: Line, demand: Demand, headless: boolean) {
  const { read, writeText } = Clipboard.prototype
  Clipboard.prototype.writeText = async function (text) {
    await demand('clipboard-sanitized-write')
    // The text goes over the line in both modes, which is where readText gets it back. Without a
    // display, Chromium's own clipboard is left alone.
    await line.ask({ about: 'clipboard', write: String(text) })
    if (!headless) await writeText.call(this, text)
  }
  Clipboard.prototype.readText = async () => {
    await demand('clipboard-read')
    return String(await line.ask({ about: 'clipboard' }))
  }
  Clipboard.prototype.read = async function () {
    await demand('clipboard-read')
    return read.call(this)
  }
}

function guardOthers(line: Line, demand: Demand) {
  const { requestFullscreen } = Element.prototype
  Element.prototype.requestFullscreen = async function (options) {
    // An async function turns the denial into a rejected promise, the form in which the page
    // expects a failure.
    await demand('fullscreen')
    return requestFullscreen.call(this, options)
  }

  Notification.requestPermission = async () =>
    (await line.ask({ about: 'permission', permission: 'notifications' })) ? 'granted' : 'denied'

  const { getCurrentPosition } = Geolocation.prototype
  Geolocation.prototype.getCurrentPosition = function (found, failed, options) {
    const codes = { PERMISSION_DENIED: 1, POSITION_UNAVAILABLE: 2, TIMEOUT: 3 } as const
    demand('geolocation').then(
      () => getCurrentPosition.call(this, found, failed, options),
      () => failed?.({ ...codes, code: codes.PERMISSION_DENIED, message: 'User denied Geolocation' }),
    )
  }

  const { query } = Permissions.prototype
  Permissions.prototype.query = async function (descriptor) {
    const status = await query.call(this, descriptor)
    // The two devices are asked about under one name, the same that getUserMedia uses.
    const permission = ['camera', 'microphone'].includes(descriptor.name) ? 'media' : descriptor.name
    const granted = await line.ask({ about: 'permission-check', permission })
    // The state is a getter on the prototype, so an own property is laid over it. The page sees
    // granted or denied, never prompt.
    return Object.defineProperty(status, 'state', { value: granted ? 'granted' : 'denied' })
  }
}

/** What Chromium asks for before a page connects to such a host. */
const NEARBY = [
  ['loopback-network', /^(localhost|127\..+|\[::1\])$/],
  ['local-network', /^(10|192\.168|172\.(1[6-9]|2\d|3[01]))\./],
] as const

/** Here Chromium itself doesn't ask, since to it the page, too, comes from this machine. */
function guardSockets(demand: Demand) {
  // Holds promises, not results, so sockets opened while the first question is pending share it.
  // The answer, refusal included, lasts as long as the document.
  const answers = new Map<string, Promise<void>>()
  // The class extends the WebSocket that was there before the assignment. The line's own socket
  // was opened earlier and isn't asked about.
  window.WebSocket = class extends WebSocket {
    constructor(...args: ConstructorParameters<typeof WebSocket>) {
      super(...args)
      const { hostname } = new URL(this.url)
      const [permission] = NEARBY.find(([, hosts]) => hosts.test(hostname)) ?? []
      if (!permission) return
      const answer = answers.get(permission) ?? demand(permission)
      answers.set(permission, answer)
      answer.catch(() => this.close())
    }
  }
}

export function guardPermissions(line: Line, headless: boolean) {
  // Outside a secure context, navigator.mediaDevices and Clipboard don't exist, and replacing
  // their methods would throw.
  if (!isSecureContext) return
  const demand: Demand = async (permission, mediaTypes) => {
    if (!(await line.ask({ about: 'permission', permission, mediaTypes }))) throw denial()
  }
  guardMedia(line, demand)
  guardClipboard(line, demand, headless)
  guardOthers(line, demand)
  guardSockets(demand)
}
