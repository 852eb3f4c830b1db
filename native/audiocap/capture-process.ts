// The utility process of the audio captures: a fault in native code ends this process, and not the client.
import { activateProcessLoopback } from './activation.ts'
import { capture } from './capture.ts'
import type { Answer, Order, Question, Report } from './messages.ts'
import { listAudioSessions } from './sessions.ts'

const report = (message: Report) => process.parentPort.postMessage(message)

/** Each settles with the function that ends it, so that a stop can follow a start that is still under way. */
const captures = new Map<number, Promise<() => void>>()

async function answerTo(id: number, question: Question): Promise<Answer> {
  if (question.ask === 'apps') return { apps: listAudioSessions() }
  const starting = activateProcessLoopback(question.pid, question.mode).then((client) =>
    capture(client, 'output', (pcm) => report({ id, pcm })),
  )
  captures.set(id, starting)
  await starting
  return {}
}

async function stop(id: number) {
  const starting = captures.get(id)
  captures.delete(id)
  // A start that failed has been answered as such, and left nothing to end.
  const end = await starting?.catch(() => undefined)
  end?.()
}

async function obey(order: Order) {
  if (order.ask === 'stop') return stop(order.id)
  report({ id: order.id, answer: await answerTo(order.id, order).catch((error) => ({ error: String(error) })) })
}

process.parentPort.on('message', ({ data }) => obey(data))
