import { EventEmitter } from 'node:events'
import type { Readable, Writable } from 'node:stream'
import type { CDPSession } from 'playwright'

/** One conversation in the DevTools protocol. Only its types are borrowed from Playwright. */
export type DevTools = Pick<CDPSession, 'send' | 'on' | 'off'>

export interface Pipe {
  browser: DevTools
  attach(targetId: string): Promise<DevTools>
}

interface Incoming {
  id?: number
  result?: unknown
  error?: { message: string }
  sessionId?: string
  method?: string
  params?: unknown
}

/** Messages are JSON texts that end in a zero byte. */
function readMessages(input: Readable, onMessage: (message: Incoming) => void) {
  let rest = ''
  input.setEncoding('utf8').on('data', (chunk: string) => {
    const [first, ...others] = chunk.split('\0')
    const texts = [rest + first, ...others]
    rest = texts.pop() ?? ''
    // One task for each message, so that a listener that throws doesn't lose the other messages.
    for (const text of texts) setImmediate(onMessage, JSON.parse(text))
  })
}

export function openPipe(output: Writable, input: Readable): Pipe {
  const waiting = new Map<number, (answer: Incoming) => void>()
  const conversations = new Map<string | undefined, EventEmitter>()
  let lastId = 0

  function converse(sessionId?: string): DevTools {
    const send = (method: string, params?: object) =>
      new Promise((resolve, reject) => {
        const id = ++lastId
        waiting.set(id, ({ error, result }) =>
          error ? reject(new Error(`${method}: ${error.message}`)) : resolve(result),
        )
        if (input.closed) return failAll()
        output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
      })
    const events = new EventEmitter().setMaxListeners(0)
    conversations.set(sessionId, events)
    return Object.assign(events, { send }) as EventEmitter & DevTools
  }

  function failAll() {
    for (const answer of waiting.values()) answer({ error: { message: 'Chromium has gone' } })
    waiting.clear()
  }

  readMessages(input, (message) => {
    if (message.method) conversations.get(message.sessionId)?.emit(message.method, message.params)
    if (!message.id) return
    waiting.get(message.id)?.(message)
    waiting.delete(message.id)
  })
  input.on('close', failAll).on('error', failAll)
  output.on('error', failAll)

  const browser = converse()
  browser.on('Target.detachedFromTarget', ({ sessionId }) => conversations.delete(sessionId))
  return {
    browser,
    attach: async (targetId) =>
      converse((await browser.send('Target.attachToTarget', { targetId, flatten: true })).sessionId),
  }
}

/** For a command whose page may be gone by the time it arrives, which leaves nothing to do. */
export const unlessGone = (command: Promise<unknown>): void => void command.catch(() => {})
