// One tile's video in a window of its own.
import type { Bridge } from '../../../../bridge/api.ts'
import { POPOUT_PORT_MESSAGE, type PopoutMessage } from '../../../../shared/popout.ts'
import type { Source } from '../../../ground/state/source.ts'
import { createStore } from '../../../ground/state/store.ts'
import { endAll } from '../../../ground/ui/overlay/index.ts'
import { canReadFrames, type FrameOutlet, startPump } from './pump.ts'

/** A frame is 3.7 MB: a viewer that stalls must not have them piled up for it. */
const MAX_FRAMES_IN_FLIGHT = 2

function createOutlet() {
  let port: MessagePort | null = null
  let inFlight = 0
  const outlet: FrameOutlet = {
    ready: () => port !== null && inFlight < MAX_FRAMES_IN_FLIGHT,
    post(message: PopoutMessage) {
      if (message.type === 'frame') inFlight++
      port?.postMessage(message, message.type === 'frame' ? [message.buf] : [])
    },
  }

  function setPort(next: MessagePort | null) {
    port?.close()
    port = next
    inFlight = 0
    // The viewer sends nothing but its answer to each frame.
    if (next) next.onmessage = () => void inFlight--
  }
  return { outlet, setPort }
}

export function createStreamPopout(bridge: Bridge['popout'] | undefined) {
  const supported = bridge !== undefined && canReadFrames()
  const active = createStore<string | null>(null)
  const { outlet, setPort } = createOutlet()
  /** The active tile's picture. */
  let latest: MediaStreamTrack | null = null
  /** Null until the window is open. Without a track it only holds the tile's place. */
  let pump: { forId: string; track: MediaStreamTrack | null; stop?(): void } | null = null

  function pumpLatest(forId: string) {
    if (pump?.forId === forId && pump.track === latest) return
    pump?.stop?.()
    pump = { forId, track: latest, stop: latest ? startPump(latest, outlet) : undefined }
    if (!latest) outlet.post({ type: 'end' })
  }

  function clear() {
    pump?.stop?.()
    pump = null
    latest = null
    active.set(null)
  }

  function close() {
    clear()
    bridge?.close()
  }

  async function toggle(tileId: string, track: MediaStreamTrack | null, title: string) {
    if (!supported) return
    if (active.get() === tileId) return close()
    latest = track
    active.set(tileId)
    const opened = await bridge.open(title).catch((error) => console.warn('[popout] the window did not open', error))
    if (active.get() !== tileId) return
    if (!opened) return clear()
    bridge.setTitle(title)
    outlet.post({ type: 'title', title })
    pumpLatest(tileId)
  }

  /** Follows the active tile's picture. */
  function repoint(track: MediaStreamTrack | null) {
    const tileId = active.get()
    if (tileId === null) return
    latest = track
    if (pump?.forId === tileId) pumpLatest(tileId)
  }

  function takePort({ data, ports: [port], source }: MessageEvent) {
    if (source === window && data === POPOUT_PORT_MESSAGE && port) setPort(port)
  }

  function onWindowClosed() {
    clear()
    setPort(null)
  }

  /** Returns the function that stops it, and closes the window. */
  function start() {
    if (!supported) return () => {}
    window.addEventListener('message', takePort)
    return endAll(bridge.onClosed(onWindowClosed), () => {
      window.removeEventListener('message', takePort)
      if (active.get() !== null) close()
    })
  }

  const activeId: Source<string | null> = active
  return { supported, activeId, toggle, close, repoint, start }
}
