// For tests of the page: the real bridge object, with the main process played by a table.
import { createBridge, type Wire } from '../bridge/api.ts'
import type { AnswerOf, ArgsOf, Channel } from '../bridge/channel.ts'
import { errorText } from '../shared/errors.ts'

type Listener = Parameters<Wire['on']>[1]

/** Puts a bridge on the window. A request that nobody serves is answered `undefined`. */
export function playMain() {
  const handlers = new Map<string, (...args: never[]) => unknown>()
  const calls: [channel: string, args: unknown[]][] = []
  let listeners: [channel: string, listener: Listener][] = []

  function call(channel: string, ...args: unknown[]): unknown {
    calls.push([channel, args])
    return Reflect.apply(handlers.get(channel) ?? (() => {}), undefined, args)
  }

  window.palvorin = createBridge({
    async invoke(channel, ...args) {
      try {
        return { ok: true, value: await call(channel, ...args) }
      } catch (error) {
        return { ok: false, error: errorText(error) }
      }
    },
    send: call,
    on: (channel, listener) => listeners.push([channel, listener]),
    removeListener(_, gone) {
      listeners = listeners.filter(([, listener]) => listener !== gone)
    },
  })

  return {
    serve<C extends Channel>(channel: C, handler: (...args: ArgsOf<C>) => AnswerOf<C> | Promise<AnswerOf<C>>) {
      handlers.set(channel, handler)
    },
    /** Those requests wait until the function answered here is called. */
    hold<C extends Channel>(channel: C) {
      let release: (answer: AnswerOf<C>) => void
      const held = new Promise((resolve) => {
        release = resolve
      })
      handlers.set(channel, () => held)
      return (answer: AnswerOf<C>) => release(answer)
    },
    /** The arguments of each call so far, oldest first. */
    calls: (channel: Channel) => calls.filter(([name]) => name === channel).map(([, args]) => args),
    push<C extends Channel>(channel: C, ...values: ArgsOf<C>) {
      for (const [name, listener] of listeners) if (name === channel) listener({}, ...values)
    },
  }
}
