import type { PortEnd } from '../bridge/messages.ts'

type Relayed = { hello: true } | { hello: false; data: unknown }

/** A local channel, relayed to the other page. What is posted before that page has its end waits for it. */
export function openPort({ channel, side }: PortEnd): MessagePort {
  const { port1: given, port2: kept } = new MessageChannel()
  const inbox = new BroadcastChannel(`${channel}:${side}`)
  const outbox = new BroadcastChannel(`${channel}:${3 - side}`)
  const relay = (message: Relayed) => outbox.postMessage(message)

  inbox.onmessage = ({ data: message }: MessageEvent<Relayed>) => {
    if (!message.hello) return kept.postMessage(message.data)
    if (kept.onmessage) return
    relay({ hello: true })
    // A port holds its messages until it has a listener.
    kept.onmessage = ({ data }) => relay({ hello: false, data })
  }
  relay({ hello: true })
  return given
}
