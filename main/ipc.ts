import { ipcMain } from 'electron'
import type { AnswerOf, ArgsOf, Channel, Outcome } from '../bridge/channel.ts'
import { definitionOf } from '../bridge/channels.ts'
import { log } from './log.ts'
import { getPage } from './main-window.ts'
import { pathlessErrorText } from './pathless-error.ts'
import { isOwnDocument } from './shell/pages.ts'

type Unchecked<Args> = { [Index in keyof Args]-?: unknown }

/** Gets what the page passed, whatever that is, and must return what the channel promises. */
export type Handler<C extends Channel> = (...args: Unchecked<ArgsOf<C>>) => AnswerOf<C> | Promise<AnswerOf<C>>

function isFromMainPage({ sender, senderFrame }: Electron.IpcMainEvent | Electron.IpcMainInvokeEvent): boolean {
  const page = getPage()
  return sender === page && senderFrame === page.mainFrame && isOwnDocument(senderFrame.url)
}

/**
 * Serves a request or a send, for the main window's own page and nobody else. A request's failure reaches the page
 * with its own text, less any path; a send's failure is logged.
 */
export function handle<C extends Channel<'request' | 'send'>>(channel: C, handler: Handler<C>): void {
  async function run(args: unknown[]): Promise<Outcome> {
    try {
      return { ok: true, value: await Reflect.apply(handler, undefined, args) }
    } catch (error) {
      return { ok: false, error: pathlessErrorText(error) }
    }
  }

  if (definitionOf(channel).kind === 'request') {
    ipcMain.handle(channel, (event, ...args): Outcome | Promise<Outcome> =>
      isFromMainPage(event) ? run(args) : { ok: false, error: 'not allowed from this page' },
    )
    return
  }
  ipcMain.on(channel, async (event, ...args) => {
    if (!isFromMainPage(event)) return
    const outcome = await run(args)
    if (!outcome.ok) log('warn', `${channel} failed: ${outcome.error}`)
  })
}
