// The last question of joining as a new device: does the approving device show exactly these numbers?
import type { BrowserWindow } from 'electron'
import type { Clock } from '../../../shared/clock.ts'
import { answerUrl, type JoinPayload, type SecretJoinText } from '../../../shared/code-windows.ts'
import { isRecord } from '../../../shared/json.ts'
import { SECRET_PROVISION_TTL_MS } from '../../../shared/secret/limits.ts'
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

const WIDTH = 440
const MIN_HEIGHT = 200
const MAX_HEIGHT = 640
const SIZE_TRIES = 3
/**
 * A parent page that is slow to reply can't hold up the question for longer than this.
 */
const THEME_READ_MS = 300
/** A click or key that was meant for whatever was there before must not finish. */
const STEP7_ARM_MS = 800
/** Longer, so that a Finish that looks enabled counts. */
const PAGE_ARM_MS = STEP7_ARM_MS + 200
/**
 * Chromium reports this code for a load that was given up, which is not a lost page and so must
 * not count as a no.
 */
const ERR_ABORTED = -3
const BACKGROUND = { light: '#ffffff', dark: '#1a2030' }
/** These press the focused button, so they can't delay it. */
const PRESSING_KEYS = ['Enter', ' ']

type Theme = JoinPayload['theme']

/**
 * Never rejects. No parent, a failed read, a late reply or any value other than `light` all give
 * `dark`, and whichever result comes first stands.
 */
function themeOf(parent: BrowserWindow | undefined, clock: Clock): Promise<Theme> {
  if (!parent) return Promise.resolve('dark')
  // Being async turns a throw from the call itself into a rejection, which then ends in `dark`
  // too.
  const read = async () => parent.webContents.executeJavaScript("document.documentElement.getAttribute('data-theme')")
  return new Promise((resolve) => {
    const cancel = clock.after(THEME_READ_MS, () => resolve('dark'))
    read()
      .then(
        (theme) => resolve(theme === 'light' ? 'light' : 'dark'),
        () => resolve('dark'),
      )
      .finally(cancel)
  })
}

/**
 * The window stays hidden until its page is drawn and measured, so its first visible size is the
 * final one.
 */
function createHidden(title: string, theme: Theme, owner: BrowserWindow | undefined): BrowserWindow | undefined {
  return tryCodeWindow({
    width: WIDTH,
    height: MIN_HEIGHT,
    show: false,
    frame: false,
    alwaysOnTop: true,
    skipTaskbar: owner !== undefined,
    title,
    backgroundColor: BACKGROUND[theme],
    parent: owner,
  })
}

/**
 * Rounds up and keeps the result within the limits: 300.2 gives 301, 120 gives 200 and 900 gives
 * 640. Null means the page did not report a usable height, and the caller takes that as a no.
 */
function heightOf(drawn: unknown): number | null {
  if (!isRecord(drawn) || typeof drawn.height !== 'number' || !Number.isFinite(drawn.height)) return null
  return Math.min(MAX_HEIGHT, Math.max(MIN_HEIGHT, Math.ceil(drawn.height)))
}

/** On a scaled display, a frameless window comes out a few pixels off. */
function fitContent(window: BrowserWindow, height: number) {
  // What is asked for drifts away from the target by the error seen. If asking for 300 gives 301,
  // the next try asks for 299, which then comes out as 300 and ends the loop.
  const asked = { width: WIDTH, height }
  for (let tries = 0; tries < SIZE_TRIES; tries++) {
    window.setContentSize(asked.width, asked.height)
    const [gotWidth = WIDTH, gotHeight = height] = window.getContentSize()
    if (gotWidth === WIDTH && gotHeight === height) return
    asked.width += WIDTH - gotWidth
    asked.height += height - gotHeight
  }
}

/**
 * Needs the final size, so it runs after `fitContent`. Over an owner at x 100 that is 1000 wide, a
 * window 440 wide goes to x 380.
 */
function centre(window: BrowserWindow, owner: BrowserWindow | undefined) {
  if (!owner) return window.center()
  const over = owner.getBounds()
  const { width, height } = window.getBounds()
  window.setPosition(Math.round(over.x + (over.width - width) / 2), Math.round(over.y + (over.height - height) / 2))
}

/** Finish counts only after a pause since the window last came to the front or was typed into. */
function watchArming({ window, isAnswered, refuse }: Question<boolean>, clock: Clock) {
  // Unset until the window has been shown, and until then Finish can't count and `rearm` does
  // nothing.
  let shownAt: number | undefined
  // Lies before any clock reading, so `shownAt` alone decides until a key is pressed.
  let typedAt = Number.NEGATIVE_INFINITY

  function rearm() {
    if (shownAt === undefined || isAnswered()) return
    shownAt = clock.monotonic()
    // Without the page's arming, the pause here still holds.
    callView(window, '__palvorinSecretJoinRearm').catch(() => {})
  }
  window.on('show', rearm).on('restore', rearm).on('focus', rearm)
  // This runs before the page gets the key. Keys such as Tab only restart the pause, while Escape
  // is a no and is kept from the page.
  window.webContents.on('before-input-event', (event, { type, key }) => {
    if (type !== 'keyDown' || PRESSING_KEYS.includes(key)) return
    typedAt = clock.monotonic()
    if (key !== 'Escape') return
    event.preventDefault()
    refuse()
  })

  return {
    noteShown() {
      shownAt = clock.monotonic()
    },
    // The later of the two moments counts: shown at 5000 and typed into at 5500, the window is
    // armed from 6300.
    isArmed: () => shownAt !== undefined && clock.monotonic() - Math.max(shownAt, typedAt) >= STEP7_ARM_MS,
  }
}

/**
 * Wires up every way the question can end before it starts the load, so that no early event is
 * missed.
 */
function run(question: Question<boolean>, payload: JoinPayload, owner: BrowserWindow | undefined, clock: Clock) {
  const { window, refuse } = question
  const arming = watchArming(question, clock)

  async function drawAndShow() {
    if (question.isAnswered()) return
    const height = heightOf(await callView(window, '__palvorinSecretJoin', payload))
    // The question can end while the page draws. Refusing is harmless then, because only the first
    // answer is taken.
    if (height === null || question.isAnswered()) return refuse()
    fitContent(window, height)
    centre(window, owner)
    // Only an owner that is enabled now gets disabled, so the undo can't enable one that was
    // already disabled for another reason.
    if (owner?.isEnabled()) {
      owner.setEnabled(false)
      question.atEnd(() => whileOpen(owner)?.setEnabled(true))
    }
    window.show()
    window.focus()
    // The pause starts only once the window is up, not when the page began to draw.
    arming.noteShown()
  }

  // `clock.after` returns its own cancel function, so any answer also stops this timer.
  question.atEnd(clock.after(SECRET_PROVISION_TTL_MS, refuse))
  if (owner) question.endWith(owner, ['close', 'hide', 'closed', 'minimize'])
  onAnswer(window, (address) => {
    // The whole address must match, nonce included. Anything else is stopped by `onAnswer` and
    // ignored. A Finish that comes too early is dropped rather than refused, so it can be pressed
    // again.
    if (address === answerUrl(payload, 'cancel')) refuse()
    if (address === answerUrl(payload, 'finish') && arming.isArmed()) question.settle(true)
  })
  window.webContents.on('did-fail-load', (_event, code, _description, _address, isMainFrame) => {
    if (isMainFrame && code !== ERR_ABORTED) refuse()
  })
  window.webContents.once('did-finish-load', () => drawAndShow().catch(refuse))
  question.load('secret-join')
}

export function createJoinWindow(clock: Clock) {
  let open: Question<boolean> | undefined
  /** Lets a question that is still reading the theme see that it was cancelled. */
  let generation = 0

  // Raising the number stops a question that has no window yet, and `refuse` ends one that has.
  function cancelSecretJoin(): void {
    generation++
    open?.refuse()
  }

  async function askSecretJoin(text: SecretJoinText, parent?: BrowserWindow | null): Promise<boolean> {
    cancelSecretJoin()
    // Read after the cancel, which raises the number itself. If this call holds 1 and another
    // raises it to 2 during the theme read, this one returns false without making a window.
    const askedIn = generation
    const theme = await themeOf(whileOpen(parent), clock)
    if (generation !== askedIn) return false

    // Checked again, because the parent may have been destroyed during the theme read.
    const owner = whileOpen(parent)
    const window = createHidden(text.windowTitle, theme, owner)
    if (!window) return false
    const question = askInWindow(window, false)
    open = question
    // An earlier question has always ended by now, so this can't clear the record of a newer one.
    question.atEnd(() => {
      open = undefined
    })
    run(question, { ...text, ...newAnswerAddress('secret-join'), theme, armMs: PAGE_ARM_MS }, owner, clock)
    return question.answer
  }

  return {
    askSecretJoin,
    cancelSecretJoin,
    secretJoinOpen: () => open !== undefined,
    isSecretJoinWindow: (window: BrowserWindow) => window === open?.window,
    secretJoinSourcePrefix: () => sourcePrefixOf(open?.window),
  }
}
