/*
 * Builds the electron module that the bridge script requires, on top of the line. Calls go out as
 * questions or plain messages. A push comes back in, has its ports opened, and then reaches the
 * listeners of its channel. What the script exposes is copied and frozen before the page gets it.
 */
import type * as platform from 'electron'
import { serve } from '../serve.ts'
import type { Line } from './line.ts'
import { openPort } from './ports.ts'

type Listener = Parameters<Electron.IpcRenderer['on']>[1]

function createIpcRenderer(line: Line): Electron.IpcRenderer {
  // The arrays are replaced, not changed, so a listener that removes itself doesn't disturb the
  // loop that is calling it.
  const listeners = new Map<string, Listener[]>()
  const of = (channel: string) => listeners.get(channel) ?? []

  function on(channel: string, listener: Listener) {
    listeners.set(channel, [...of(channel), listener])
    return ipcRenderer
  }

  function off(channel: string, listener: Listener) {
    // A listener added twice needs two calls to go; the latest registration is removed first.
    const at = of(channel).lastIndexOf(listener)
    if (at >= 0) listeners.set(channel, of(channel).toSpliced(at, 1))
    return ipcRenderer
  }

  const ipcRenderer: Electron.IpcRenderer = serve<Electron.IpcRenderer>('ipcRenderer', {
    invoke: (channel, ...args) => line.ask({ about: 'invoke', channel, args }),
    send: (channel, ...args) => line.tell({ kind: 'send', channel, args }),
    on,
    off,
    addListener: on,
    removeListener: off,
  })

  line.listen(async (message) => {
    if (message.kind !== 'push') return
    // The ports are opened first, so listeners find them ready in the event.
    const ports = await Promise.all(message.ports.map(openPort))
    const event = serve<Electron.IpcRendererEvent>('IpcRendererEvent', { sender: ipcRenderer, ports })
    for (const listener of of(message.channel)) listener(event, ...message.args)
  })
  return ipcRenderer
}

function frozenCopy(value: unknown): unknown {
  if (Array.isArray(value)) return Object.freeze(value.map(frozenCopy))
  // Functions and class instances pass through as they are. Null has to leave here too, as
  // getPrototypeOf would throw on it.
  if (!value || Object.getPrototypeOf(value) !== Object.prototype) return value
  return Object.freeze(Object.fromEntries(Object.entries(value).map(([key, member]) => [key, frozenCopy(member)])))
}

/** What the bridge script gets for `electron`. */
export const rendererModule = (line: Line) =>
  serve<typeof platform>('electron', {
    ipcRenderer: createIpcRenderer(line),
    contextBridge: serve<Electron.ContextBridge>('contextBridge', {
      exposeInMainWorld: (name, api) =>
        void Object.defineProperty(window, name, { value: frozenCopy(api), enumerable: true }),
    }),
  })
