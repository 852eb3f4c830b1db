import { codeToVk, isExtendedCode, layoutCode } from '../../../../shared/key-codes.ts'
import { isTextEntry } from '../../../ground/ui/overlay/index.ts'
import type { SendFrame } from './remote-pointer.ts'

export const POPOVER = '.popover'
export const TOOLBAR_ATTR = 'data-control-toolbar'
/** What is typed into one stays here, also in full screen, where it is drawn inside the tile. */
const DIALOG = '[aria-modal]'
const TOOLBAR = `[${TOOLBAR_ATTR}]`

const isIn = (target: EventTarget | null, selector: string) => target instanceof Element && !!target.closest(selector)

interface Options {
  send: SendFrame
  tile(): Element | null | undefined
  /** A key went to the other machine. */
  onForward(): void
  onEscape(): void
}

/** The other machine's keyboard. A key counts as down until its release has been sent. */
export function createRemoteKeyboard({ send, tile, onForward, onEscape }: Options) {
  /** By the key's place: what it was sent as, since the layout can change before its release. */
  const downCodes = new Map<string, string>()
  // The grant comes when the other person likes, perhaps in the middle of a private sentence.
  let pressedElsewhere = isTextEntry(document.activeElement)

  const isInTile = (target: EventTarget | null) => target instanceof Node && Boolean(tile()?.contains(target))

  function sendKey(code: string, down: boolean): boolean {
    const vk = codeToVk(code)
    return vk !== undefined && send({ t: 'key', vk, down, ext: isExtendedCode(code) })
  }

  function release(sentAs: string, code: string) {
    if (sendKey(sentAs, false)) downCodes.delete(code)
  }

  /** After a click elsewhere in the page, such as into the chat, typing stays there until the focus leaves. */
  function isOwnKey({ target }: KeyboardEvent): boolean {
    if (!pressedElsewhere || isIn(target, TOOLBAR)) return false
    const isPage = !(target instanceof Element) || target === document.body || target === document.documentElement
    pressedElsewhere = !isPage && !isInTile(target)
    return pressedElsewhere
  }

  /** Returns whether the key is one that can be sent. */
  function forward(event: KeyboardEvent): boolean {
    const { key, ctrlKey, altKey, metaKey } = event
    const isChord = ctrlKey || altKey || metaKey
    if (key.length === 1 && !isChord) {
      send({ t: 'text', ch: key })
      return true
    }
    const code = layoutCode(event)
    // An accent that waits for its letter would be a character of its own over there.
    if (!code || codeToVk(code) === undefined || (key === 'Dead' && !isChord)) return false
    downCodes.set(event.code, code)
    sendKey(code, true)
    return true
  }

  return {
    notePointerPress({ target }: Event) {
      pressedElsewhere = !isInTile(target)
    },
    keyDown(event: KeyboardEvent) {
      if (isOwnKey(event) || isIn(event.target, POPOVER) || isIn(event.target, DIALOG)) return
      if (event.key === 'Escape') {
        event.preventDefault()
        event.stopPropagation()
        onEscape()
      } else if (!isIn(event.target, TOOLBAR) && forward(event)) {
        onForward()
        event.preventDefault()
        // A chord for the other machine must not fire this page's shortcut too.
        event.stopPropagation()
      }
    },
    keyUp(event: KeyboardEvent) {
      const sentAs = downCodes.get(event.code)
      if (!sentAs) return
      release(sentAs, event.code)
      if (!isIn(event.target, TOOLBAR)) event.preventDefault()
    },
    releaseAll: () => new Map(downCodes).forEach(release),
  }
}
