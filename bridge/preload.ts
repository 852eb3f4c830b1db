// Runs before the page, in a context of its own that the page can't enter.

import { contextBridge, ipcRenderer } from 'electron'
import { POPOUT_PORT_MESSAGE } from '../shared/popout.ts'
import { createBridge } from './api.ts'
import { CH } from './channels.ts'

declare const window: { postMessage(data: string, targetOrigin: string, transfer: unknown[]): void }

// A message port can't pass through a method of the exposed object.
ipcRenderer.on(CH.popout.port, ({ ports }) => window.postMessage(POPOUT_PORT_MESSAGE, '*', ports))

contextBridge.exposeInMainWorld('palvorin', createBridge(ipcRenderer))
