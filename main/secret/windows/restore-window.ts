// The form that takes a recovery code, so that the main window's page never sees it.
import type { BrowserWindow } from 'electron'
import type { Clock } from '../../../shared/clock.ts'
import { answerUrl, type RestorePayload } from '../../../shared/code-windows.ts'
import {
  askInWindow,
  callView,
  newAnswerAddress,
  onAnswer,
  type Question,
  sourcePrefixOf,
  tryCodeWindow,
  whileOpen,
} from './code-window.ts'
import { SECRET_RESTORE_WINDOW_TEXT } from './texts.ts'

const SIZE = { width: 420, height: 300 }
const LIFE_MS = 10 * 60_000
const CODE_MAX = 64 // UTF-16 units

/**
 * Undoes the page's URL escaping, so `a%20b` becomes `a b`. Broken escapes, an empty code and one
 * above the limit give null, the same answer as Cancel. Whether it is a real recovery code is not
 * checked here.
 */
function decodeCode(escaped: string): string | null {
  try {
    const code = decodeURIComponent(escaped)
    return code.length > 0 && code.length <= CODE_MAX ? code : null
  } catch {
    return null
  }
}

function run({ window, settle, refuse, load }: Question<string | null>, payload: RestorePayload) {
  // The closing slash separates the fixed part of the address from the code, so everything after
  // it is the escaped code.
  const submitted = `${answerUrl(payload, 'submit')}/`
  onAnswer(window, (address) => {
    if (address === answerUrl(payload, 'cancel')) refuse()
    if (address.startsWith(submitted)) settle(decodeCode(address.slice(submitted.length)))
  })
  window.webContents.on('did-fail-load', refuse)
  window.webContents.once('did-finish-load', () => callView(window, '__palvorinSecretRestore', payload).catch(refuse))
  load('secret-restore')
}

export function createRestoreWindow(clock: Clock) {
  let open: Question<string | null> | undefined

  const cancelSecretRestore = (): void => open?.refuse()

  /** Null when the person gave no code. `error` and `value` tell of the try before. */
  async function askSecretRestoreCode(parent?: BrowserWindow | null, error = '', value = ''): Promise<string | null> {
    // The form before this one gets null first. Nothing is awaited from here until `open` is set,
    // so two calls can't interleave and leave two forms open.
    cancelSecretRestore()
    const owner = whileOpen(parent)
    const window = tryCodeWindow({ ...SIZE, title: SECRET_RESTORE_WINDOW_TEXT.title, parent: owner })
    if (!window) return null
    const question = askInWindow<string | null>(window, null)
    open = question
    // Runs as soon as the question is answered, before the window is told to close.
    question.atEnd(() => {
      open = undefined
    })
    // The time counts from the making of the window, not from when its page has loaded.
    question.atEnd(clock.after(LIFE_MS, question.refuse))
    if (owner) question.endWith(owner, ['closed', 'hide'])
    run(question, { ...SECRET_RESTORE_WINDOW_TEXT, ...newAnswerAddress('secret-restore'), error, value })
    return question.answer
  }

  return {
    askSecretRestoreCode,
    cancelSecretRestore,
    secretRestoreOpen: () => open !== undefined,
    isSecretRestoreWindow: (window: BrowserWindow) => window === open?.window,
    secretRestoreSourcePrefix: () => sourcePrefixOf(open?.window),
  }
}
