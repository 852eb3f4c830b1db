import { PORT_EXCHANGE, type PortEnd } from '../bridge/messages.ts'

/** The first side's page makes the channel, and the other one gets its end of it through the exchange. */
export async function openPort({ channel, side }: PortEnd): Promise<MessagePort> {
  const exchange = new SharedWorker(PORT_EXCHANGE).port
  if (side === 1) {
    const { port1, port2 } = new MessageChannel()
    exchange.postMessage(channel, [port2])
    return port1
  }
  return new Promise((resolve) => {
    exchange.onmessage = ({ ports: [port] }) => port && resolve(port)
    exchange.postMessage(channel)
  })
}
