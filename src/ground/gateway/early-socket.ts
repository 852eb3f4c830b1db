// Opens the connection's socket while the program is still being read. It runs before the first paint, so this file
// imports next to nothing.
import { SIGNALING_URL } from '../../../shared/server.ts'
import { loadPrefs, validateServerUrl } from '../prefs/index.ts'

let early: { url: string; socket: WebSocket } | undefined
let programConnects = false

/** Whatever is wrong with the address is left to the program, which tells the person. */
export async function openEarlySocket(): Promise<void> {
  const address = loadPrefs().server || (await window.palvorin?.getSignalingUrl()) || SIGNALING_URL
  const url = address.trim()
  if (!programConnects && !validateServerUrl(url)) early = { url, socket: new WebSocket(url) }
}

/** For the program's first connection. A socket that leads elsewhere is closed. */
export function takeEarlySocket(url: string): WebSocket | undefined {
  const taken = early
  early = undefined
  programConnects = true
  if (taken?.url === url && taken.socket.readyState <= WebSocket.OPEN) return taken.socket
  taken?.socket.close()
  return undefined
}
