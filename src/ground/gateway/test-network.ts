import { isRecord, parseJson } from '../../../shared/json.ts'
import { manualClock } from '../../../shared/manual-clock.ts'
import type { GatewaySocket, OpenSocket, SocketEvents } from './socket.ts'

/** A socket whose far end is played by the test. */
function playedSocket(url: string, createdAt: number, events: SocketEvents) {
  let state: ReturnType<GatewaySocket['state']> = 'connecting'
  const sent: Record<string, unknown>[] = []
  return {
    url,
    createdAt,
    sent,
    sentTypes: () => sent.map((frame) => frame.type),
    state: () => state,
    send(text: string) {
      const frame = parseJson(text)
      if (state !== 'open' || !isRecord(frame)) throw new Error(`wrote ${text} to a socket that is ${state}`)
      sent.push(frame)
    },
    close() {
      state = 'closed'
    },
    accept() {
      state = 'open'
      events.onOpen()
    },
    receive: (frame: unknown) => events.onText(typeof frame === 'string' ? frame : JSON.stringify(frame)),
    drop() {
      state = 'closed'
      events.onClose()
    },
  }
}

/** A `GatewayEnvironment` for tests: time and sockets do only what they are told. */
export function testNetwork() {
  const clock = manualClock()
  const sockets: ReturnType<typeof playedSocket>[] = []
  const openSocket: OpenSocket = (url, events) => {
    const socket = playedSocket(url, clock.now(), events)
    sockets.push(socket)
    return socket
  }
  const latest = () => {
    const socket = sockets.at(-1)
    if (!socket) throw new Error('no socket was opened')
    return socket
  }
  /** Lets time pass, a tenth of a second at a time, until the next connect attempt; returns how long that took. */
  const untilNextSocket = () => {
    const [count, from] = [sockets.length, clock.now()]
    while (sockets.length === count && clock.pendingTimers() > 0 && clock.now() - from < 600_000) clock.advance(100)
    if (sockets.length === count) throw new Error('no further socket was opened')
    return latest().createdAt - from
  }
  return { clock, openSocket, sockets, latest, untilNextSocket }
}
