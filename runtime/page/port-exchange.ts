// A shared worker, since only that can hand a port of one page to another.

/** By channel. */
const ends = new Map<string, PromiseWithResolvers<MessagePort>>()

function endOf(channel: string) {
  const end = ends.get(channel) ?? Promise.withResolvers<MessagePort>()
  ends.set(channel, end)
  return end
}

async function receive(page: MessagePort, channel: string, given?: MessagePort) {
  if (given) return endOf(channel).resolve(given)
  const end = await endOf(channel).promise
  ends.delete(channel)
  page.postMessage(null, [end])
}

addEventListener('connect', (event) => {
  const [page] = event instanceof MessageEvent ? event.ports : []
  if (page) page.onmessage = ({ data, ports: [given] }: MessageEvent<string>) => void receive(page, data, given)
})
