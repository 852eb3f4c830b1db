// One tile's video in a window of its own.
import type { Bridge } from '../../../../bridge/api.ts'
import { POPOUT_PORT_MESSAGE } from '../../../../shared/popout.ts'
import type { Source } from '../../../ground/state/source.ts'
import { createStore } from '../../../ground/state/store.ts'
import { endAll } from '../../../ground/ui/overlay/index.ts'
import type { PumpOrder } from './pump.ts'
import PumpWorker from './pump-worker.ts?worker&inline'

// Chromium offers it to pages, but the standard's types don't know it there.
declare const MediaStreamTrackProcessor: new (init: {
  track: MediaStreamTrack
}) => { readable: ReadableStream<VideoFrame> }

const canReadFrames = () => typeof MediaStreamTrackProcessor === 'function'

/** The worker starts with the first order. */
function createPumpLine() {
  let worker: Worker | null = null
  return {
    tell(order: PumpOrder, carried: Transferable[] = []) {
      worker ??= new PumpWorker()
      worker.postMessage(order, carried)
    },
    end() {
      worker?.terminate()
      worker = null
    },
  }
}

export function createStreamPopout(bridge: Bridge['popout'] | undefined) {
  const supported = bridge !== undefined && canReadFrames()
  const active = createStore<string | null>(null)
  const { tell, end } = createPumpLine()
  /** The active tile's picture. */
  let latest: MediaStreamTrack | null = null
  /** Null until the window is open. Without a track it only holds the tile's place. */
  let pump: { forId: string; track: MediaStreamTrack | null } | null = null

  /** Reading a track leaves it running when the reading ends. */
  function read(track: MediaStreamTrack | null) {
    const frames = track && new MediaStreamTrackProcessor({ track }).readable
    tell({ type: 'read', frames }, frames ? [frames] : [])
  }

  function pumpLatest(forId: string) {
    if (pump?.forId === forId && pump.track === latest) return
    pump = { forId, track: latest }
    read(latest)
    if (!latest) tell({ type: 'end' })
  }

  function clear() {
    if (pump) read(null)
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
    tell({ type: 'title', title })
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
    if (source === window && data === POPOUT_PORT_MESSAGE && port) tell({ type: 'port', port }, [port])
  }

  function onWindowClosed() {
    clear()
    end()
  }

  /** Returns the function that stops it, and closes the window. */
  function start() {
    if (!supported) return () => {}
    window.addEventListener('message', takePort)
    return endAll(bridge.onClosed(onWindowClosed), () => {
      window.removeEventListener('message', takePort)
      if (active.get() !== null) close()
      end()
    })
  }

  const activeId: Source<string | null> = active
  return { supported, activeId, toggle, close, repoint, start }
}
