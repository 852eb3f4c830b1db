/*
 * Carries encoded messages both ways over one WebSocket. A question gets a number and a promise,
 * and the answer or refusal with that number settles it. What arrives without a number goes to the
 * listeners instead. Messages told before the socket opens wait in a queue and leave first, in
 * order.
 */
import { decode, encode } from '../bridge/codec.ts'
import type { FromPage, Question, ToPage } from '../bridge/messages.ts'

export interface Line {
  tell(message: FromPage): void
  ask(question: Question): Promise<unknown>
  listen(listener: (message: ToPage) => void): void
}

/** Opened before the page's content policy is read, so that policy needs no entry for it. */
export function openLine(address: string): Line {
  const socket = new WebSocket(address)
  const early: Uint8Array<ArrayBuffer>[] = []
  const waiting = new Map<number, PromiseWithResolvers<unknown>>()
  const listeners: ((message: ToPage) => void)[] = []
  let lastId = 0

  function tell(message: FromPage) {
    // Encoded now, not when the socket opens, so later changes to the message don't reach the
    // wire.
    if (socket.readyState === socket.CONNECTING) early.push(encode(message))
    else if (socket.readyState === socket.OPEN) socket.send(encode(message))
  }

  async function ask(question: Question) {
    const id = ++lastId
    const answer = Promise.withResolvers()
    tell({ kind: 'ask', id, question })
    // No answer can come in before this line, since the socket's events wait until the running
    // code ends.
    waiting.set(id, answer)
    return answer.promise
  }

  function receive(message: ToPage) {
    if (message.kind === 'answer') waiting.get(message.id)?.resolve(message.value)
    if (message.kind === 'refusal') waiting.get(message.id)?.reject(new Error(message.message))
    if ('id' in message) waiting.delete(message.id)
    else for (const listener of listeners) listener(message)
  }

  // The default is a Blob, whose bytes can't be read synchronously as decode needs them.
  socket.binaryType = 'arraybuffer'
  socket.onmessage = ({ data }) => receive(decode(new Uint8Array(data)))
  socket.onopen = () => {
    for (const wire of early.splice(0)) socket.send(wire)
  }
  return { tell, ask, listen: (listener) => void listeners.push(listener) }
}
