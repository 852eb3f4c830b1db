// The vault's questions to the person: dialogs of the operating system, which the page can neither word nor answer.
import { BrowserWindow } from 'electron'
import { holdInput } from '../input-hold.ts'
import {
  askSecretJoin,
  cancelSecretJoin,
  closeSecretQr,
  isSecretWindow,
  secretJoinWindowText,
} from '../windows/index.ts'
import { ask, askChoice } from './dialogs.ts'
import type { SecretConfirmAnswer, SecretConfirmRequest } from './requests.ts'
import { secretConfirmText, secretKeysChangedYesText } from './texts.ts'

export type { SecretConfirmRequest } from './requests.ts'

const HERE = 'computer'

const openQuestions = new Set<AbortController>()

function raiseParent(): BrowserWindow | undefined {
  const parent = BrowserWindow.getAllWindows()
    .filter((window) => !window.isDestroyed() && !isSecretWindow(window))
    // The platform promises no order; the main window is the oldest.
    .sort((a, b) => a.id - b.id)[0]
  if (parent?.isMinimized()) parent.restore()
  if (parent && !parent.isVisible()) parent.show()
  return parent
}

async function holdingInput<Answer>(question: (signal: AbortSignal) => Promise<Answer>): Promise<Answer> {
  const release = holdInput()
  const open = new AbortController()
  openQuestions.add(open)
  try {
    return await question(open.signal)
  } finally {
    openQuestions.delete(open)
    release()
  }
}

/** Fails only when the dialog itself does. */
export const confirm = (request: SecretConfirmRequest): Promise<SecretConfirmAnswer> =>
  holdingInput<SecretConfirmAnswer>((signal) => {
    const parent = raiseParent()
    if (request.kind !== 'join') {
      return (request.kind === 'restore' ? askChoice : ask)(parent, secretConfirmText(request, HERE), signal)
    }
    // The code has done its work once the last question comes.
    closeSecretQr()
    return askSecretJoin(secretJoinWindowText(request), parent)
  })

export const confirmKeysChanged = (): Promise<boolean> =>
  holdingInput((signal) => ask(raiseParent(), secretKeysChangedYesText(), signal))

/** Ends every open question as a no: at a sign-out, so that nobody answers it for the next login. */
export function cancelQuestions(): void {
  for (const open of openQuestions) open.abort()
  cancelSecretJoin()
}
