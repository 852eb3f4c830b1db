// One device's way to the service. Frames on a socket never overtake each other; all else may happen to them.
import type { Link, MemoryService } from '../../service/index.ts'
import type { Clock } from '../../shared/clock.ts'
import type { GatewaySocket, OpenSocket, SocketEvents } from '../../src/ground/gateway/socket.ts'
import type { Dice } from './dice.ts'

interface Weather {
  maxDelayMs: number
  offline: boolean
}

const FAIR: Weather = { maxDelayMs: 30, offline: false }

/** Observes the frames in both directions. */
interface Tap {
  /** The client's text has reached the service. */
  onArrived(text: string): void
  /** The service has sent the text. The returned function is called once the client has handled it. */
  onSent(text: string): () => void
}

interface NetworkOptions {
  service: Pick<MemoryService, 'connect'>
  clock: Clock
  dice: Dice
  tap: Tap
}

function createLane(clock: Clock, delayMs: () => number) {
  const waiting: { dueAt: number; arrive(): void }[] = []
  let flowing = true
  let cancel: (() => void) | undefined

  function flow() {
    const next = waiting[0]
    if (cancel || !flowing || !next) return
    cancel = clock.after(Math.max(0, next.dueAt - clock.now()), () => {
      cancel = undefined
      if (flowing) waiting.shift()?.arrive()
      flow()
    })
  }

  return {
    add(arrive: () => void) {
      waiting.push({ dueAt: clock.now() + delayMs(), arrive })
      flow()
    },
    setFlowing(flows: boolean) {
      flowing = flows
      flow()
    },
    empty: () => waiting.splice(0),
  }
}

function openLine({ service, clock, dice, tap }: NetworkOptions, weather: () => Weather, events: SocketEvents) {
  const delayMs = () => dice.below(weather().maxDelayMs)
  const lanes = { up: createLane(clock, delayMs), down: createLane(clock, delayMs) }
  let state: ReturnType<GatewaySocket['state']> = 'connecting'
  let link: Link | null = null
  let isCut = false

  function carry(lane: typeof lanes.up, arrive: () => void) {
    if (!isCut) lane.add(arrive)
  }

  function report(next: typeof state, event: () => void) {
    lanes.down.add(() => {
      if (state === 'closed') return
      state = next
      event()
    })
  }

  function hear(text: string) {
    const onHandled = tap.onSent(text)
    carry(lanes.down, () => {
      if (state !== 'open') return
      events.onText(text)
      onHandled()
    })
  }

  /** What is on its way is lost. */
  function cut() {
    isCut = true
    for (const lane of Object.values(lanes)) lane.empty()
    link?.close()
    report('closed', events.onClose)
  }

  lanes.up.add(() => {
    if (weather().offline) return cut()
    link = service.connect({ send: hear, close() {} })
    report('open', events.onOpen)
  })

  const socket: GatewaySocket = {
    state: () => state,
    send(text) {
      carry(lanes.up, () => {
        tap.onArrived(text)
        link?.receive(text)
      })
    },
    // What was written before may still arrive, even after the next socket's frames.
    close() {
      state = 'closed'
      lanes.up.add(cut)
    },
  }
  return { socket, lanes, cut }
}

export function createNetwork(options: NetworkOptions) {
  const lines: ReturnType<typeof openLine>[] = []
  let weather = FAIR

  const openSocket: OpenSocket = (_url, events) => {
    const line = openLine(options, () => weather, events)
    lines.push(line)
    return line.socket
  }

  return {
    openSocket,
    cut: () => lines.at(-1)?.cut(),
    /** The current socket falls silent without closing. The next one works. */
    silence(...directions: ('up' | 'down')[]) {
      for (const direction of directions) lines.at(-1)?.lanes[direction].setFlowing(false)
    },
    change(changes: Partial<Weather>) {
      weather = { ...weather, ...changes }
    },
    heal() {
      weather = FAIR
      for (const { lanes } of lines) for (const lane of Object.values(lanes)) lane.setFlowing(true)
    },
  }
}
