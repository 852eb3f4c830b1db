// The one window that shows a join code, a pairing code or a new recovery key.
import { BrowserWindow, type WebContents } from 'electron'
import { CH } from '../../../bridge/channels.ts'
import type { Clock } from '../../../shared/clock.ts'
import { answerUrl, type QrPayload } from '../../../shared/code-windows.ts'
import { SECRET_PROVISION_TTL_MS } from '../../../shared/secret/limits.ts'
import { log } from '../../log.ts'
import { loadCodeView } from '../../shell/pages.ts'
import { callView, createCodeWindow, newAnswerAddress, onAnswer, sourcePrefixOf, whileOpen } from './code-window.ts'
import { createCopiedCode } from './copied-code.ts'
import { type QrWindowText, SECRET_QR_WINDOW_TEXT } from './texts.ts'

export const RECOVERY_SHOWN_MS = 10 * 60_000
const EXPIRED_GRACE_MS = 8000
const WIDTH = 380
const HEIGHTS = { join: 520, pair: 520, recovery: 620 }

export type SecretQrKind = keyof typeof HEIGHTS
type EndHook = (kind: SecretQrKind, byPerson: boolean) => void

export interface SecretQrOptions {
  kind?: SecretQrKind
  text?: QrWindowText
  ttlMs?: number
  /** The recovery code, shown under its QR. */
  code?: string
}

interface Shown {
  qr: string
  own: string
  text: QrWindowText
  code?: string
  copyUrl: string
  answered: boolean
  copied: boolean
}

function payloadOf({ qr, own, text, code, copyUrl, answered, copied }: Shown): QrPayload {
  const { title, hidden } = text
  const body = (answered && text.answered) || text.body
  const copy = { label: (copied ? text.copied : text.copy) ?? '', url: copyUrl }
  return { qr, title, body, ownLabel: own ? text.own : '', own, hidden, ...(code && { code, copy }) }
}

function expiredPayload({ title, expired }: QrWindowText): QrPayload {
  return { qr: '', title, body: expired, ownLabel: '', own: '', hidden: '' }
}

export function createQrWindow(clock: Clock) {
  const copiedCode = createCopiedCode(clock)
  /** `pending` is the newest paint, while the page is loading. */
  let open: { window: BrowserWindow; ready: boolean; pending?: QrPayload } | undefined
  let asker: WebContents | undefined
  let shown: Shown | undefined
  let shownKind: SecretQrKind = 'join'
  let onEnded: EndHook | undefined
  /** The code's life, and after it the wait before closing. */
  let stopTimer: (() => void) | undefined

  const secretQrShowing = (): SecretQrKind | null => (open ? shownKind : null)

  function restartTimer(ms: number, run: () => void) {
    stopTimer?.()
    stopTimer = clock.after(ms, run)
  }

  function paint(payload: QrPayload) {
    if (!open) return
    open.pending = open.ready ? undefined : payload
    // A page that can't draw stays blank, and the timers close it.
    if (open.ready) callView(open.window, '__palvorinSecretQr', payload).catch(() => {})
  }

  function forget() {
    stopTimer?.()
    open = shown = asker = undefined
  }

  async function copy(address: string) {
    const asked = shown
    if (shownKind !== 'recovery' || !asked?.code || address !== asked.copyUrl) return
    asked.copied = await copiedCode.copy(asked.code)
    if (shown === asked) paint(payloadOf(asked))
  }

  function closedByPerson() {
    const page = asker
    forget()
    if (page && !page.isDestroyed()) page.send(CH.secret.qrClosed, shownKind)
    onEnded?.(shownKind, true)
  }

  function openWindow(title: string, page: WebContents) {
    const parent = page.isDestroyed() ? undefined : whileOpen(BrowserWindow.fromWebContents(page))
    const window = createCodeWindow({ width: WIDTH, height: HEIGHTS[shownKind], minimizable: true, title, parent })
    open = { window, ready: false }
    onAnswer(window, copy)
    window.webContents.on('did-finish-load', () => {
      if (open?.window !== window) return
      open.ready = true
      if (open.pending) paint(open.pending)
    })
    window.on('closed', () => open?.window === window && closedByPerson())
    loadCodeView(window, 'secret-qr').catch(() => open?.window === window && log('warn', 'the QR window did not load'))
  }

  function reuse(window: BrowserWindow) {
    window.setContentSize(WIDTH, HEIGHTS[shownKind])
    if (window.isMinimized()) window.restore()
    window.show()
  }

  /** A join code that nobody answered stays, since the page renews it. */
  function endOfLife() {
    if (shownKind !== 'join') expireSecretQr()
    else if (shown?.answered) paint(expiredPayload(shown.text))
  }

  /** `page` is told when the person closes the window. */
  function showSecretQr(qr: string, fingerprint: readonly string[], page: WebContents, options: SecretQrOptions = {}) {
    const { kind = 'join', text = SECRET_QR_WINDOW_TEXT, ttlMs = SECRET_PROVISION_TTL_MS, code } = options
    if (secretQrShowing() === 'recovery' && kind !== 'recovery') onEnded?.('recovery', false)
    // The page also renews a join code by itself, while the person may be writing there.
    const staysBehind = kind === 'join' && secretQrShowing() === 'join' && !open?.window.isMinimized()
    shownKind = kind
    if (!open) openWindow(text.title, page)
    else if (!staysBehind) reuse(open.window)

    const copyUrl = answerUrl(newAnswerAddress('secret-qr'), 'copy')
    asker = page
    shown = { qr, own: fingerprint.join('  '), text, code, copyUrl, answered: false, copied: false }
    restartTimer(ttlMs, endOfLife)
    paint(payloadOf(shown))
  }

  function answeredSecretQr(): void {
    if (!shown) return
    shown.answered = true
    paint(payloadOf(shown))
  }

  /** Says that the code has ended, and closes the window a little later. */
  function expireSecretQr(): void {
    if (!open) return
    // A code that has ended already keeps its own words.
    if (shown) paint(expiredPayload(shown.text))
    shown = undefined
    restartTimer(EXPIRED_GRACE_MS, () => closeSecretQr())
  }

  /** With a kind, only a window that shows that kind. A recovery key ends with its window unless `keepKey` is set. */
  function closeSecretQr(only?: SecretQrKind, { keepKey = false } = {}): void {
    if (only && secretQrShowing() !== only) return
    if (secretQrShowing() === 'recovery' && !keepKey) onEnded?.('recovery', false)
    const window = whileOpen(open?.window)
    forget()
    window?.close()
  }

  return {
    showSecretQr,
    answeredSecretQr,
    expireSecretQr,
    closeSecretQr,
    secretQrShowing,
    secretQrOpen: () => open !== undefined,
    isSecretQrWindow: (window: BrowserWindow) => window === open?.window,
    secretQrSourcePrefix: () => sourcePrefixOf(open?.window),
    clearCopiedCodeOnQuit: copiedCode.clear,
    setSecretQrEnded(hook: EndHook): void {
      onEnded = hook
    },
  }
}
