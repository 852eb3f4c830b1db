/*
 * Delivers what pages send to the main process and hands out message ports. A plain send becomes
 * an event on ipcMain, while a request goes to the one handler registered for its channel and its
 * result is awaited. Ports are made in pairs, and each can be given away until it is closed or
 * transferred.
 */
import { randomUUID } from 'node:crypto'
import { serveEmitter } from '../events.ts'
import { serve, serveClass } from '../serve.ts'
import type { PortEnd } from './messages.ts'

type Handler = Parameters<Electron.IpcMain['handle']>[1]

const handlers = new Map<string, Handler>()

export const ipcMain = serveEmitter<Electron.IpcMain>('ipcMain', {
  handle(channel, handler) {
    if (handlers.has(channel)) throw new Error(`Attempted to register a second handler for '${channel}'`)
    handlers.set(channel, handler)
  },
  removeHandler: (channel) => void handlers.delete(channel),
})

const eventFrom = (sender: Electron.WebContents) => ({ type: 'frame' as const, sender, senderFrame: sender.mainFrame })

export const deliverSend = (sender: Electron.WebContents, channel: string, args: unknown[]) =>
  void ipcMain.emit(channel, serve<Electron.IpcMainEvent>('IpcMainEvent', eventFrom(sender)), ...args)

/** Failures are worded as Electron words them, since the bridge script reads them. */
export async function deliverRequest(sender: Electron.WebContents, channel: string, args: unknown[]): Promise<unknown> {
  try {
    const handler = handlers.get(channel)
    if (!handler) throw new Error(`No handler registered for '${channel}'`)
    // Without the await, a handler's rejected promise would slip past the catch and arrive without
    // the wording below, such as "Error invoking remote method 'save': Error: full".
    return await handler(serve<Electron.IpcMainInvokeEvent>('IpcMainInvokeEvent', eventFrom(sender)), ...args)
  } catch (error) {
    throw new Error(`Error invoking remote method '${channel}': ${error}`)
  }
}

/**
 * A port is usable as long as it has an entry here. Closing and transferring both remove it, so a
 * second transfer throws.
 */
const ends = new WeakMap<Electron.MessagePortMain, PortEnd>()

/** A port can be handed to a page or closed; the main process itself can't talk through it. */
function createPort(end: PortEnd) {
  const port: Electron.MessagePortMain = serve<Electron.MessagePortMain>('MessagePortMain', {
    close: () => void ends.delete(port),
  })
  ends.set(port, end)
  return port
}

export function transferPort(port: Electron.MessagePortMain): PortEnd {
  const end = ends.get(port)
  if (!end) throw new Error('Port is already neutered')
  ends.delete(port)
  return end
}

export const MessageChannelMain = serveClass<typeof Electron.MessageChannelMain>('MessageChannelMain', () => {
  // Both ends share this id, and the side tells them apart.
  const channel = randomUUID()
  return serve<Electron.MessageChannelMain>('MessageChannelMain', {
    port1: createPort({ channel, side: 1 }),
    port2: createPort({ channel, side: 2 }),
  })
})
