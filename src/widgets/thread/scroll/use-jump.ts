import { useEffect, useLayoutEffect, useState } from 'react'
import { systemClock } from '../../../../shared/clock.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { useToast } from '../../../ground/ui/feedback/index.ts'
import { type Alignment, rowSelector } from './anchors.ts'
import type { ChatScroll } from './chat-scroll.ts'
import type { DrawnHistory, ThreadHistory } from './use-drawn-history.ts'
import { indexOfId } from './window.ts'

const JUMP_TIMEOUT_MS = 8000

interface JumpOptions {
  block?: Alignment
  /** Pixels from where `block` puts the row; negative is up. */
  offset?: number
  /** Something drawn with the message, to scroll to in place of its row. */
  selector?: string
  /** The row isn't highlighted. */
  quiet?: boolean
  /** Takes the place of the error toast. */
  onFail?(): void
}

function flash(row: Element) {
  row.classList.remove('jump-flash')
  row.getBoundingClientRect() // a layout in between lets the animation play again
  row.classList.add('jump-flash')
}

/**
 * Moves the thread to a message, and waits for its row where that has to be drawn or loaded first.
 *
 * For example, someone follows a reply to a message of last year. It isn't held, so `onJumpTo` asks the server for the
 * messages around it, and `drawn.want` remembers its id. Once they are held, `useDrawnHistory` draws the window with that
 * message, and the effect after that draw finds its row and has `chat` scroll there.
 */
export function useJump(history: ThreadHistory, drawn: DrawnHistory, chat: ChatScroll) {
  const toast = useToast()
  const [pending, setPending] = useState<(JumpOptions & { messageId: string; loads: boolean }) | null>(null)

  // After every draw: any of them may bring the row.
  useLayoutEffect(() => {
    if (!pending) return
    const { messageId, selector = rowSelector(messageId), block, offset } = pending
    const row = chat.scrollToSelector(selector, block, offset)
    if (!row) return
    if (!pending.quiet) flash(row)
    setPending(null)
  })

  /** Also drops the messages that it waits for: they would take the place of those being read. */
  const cancelJump = useStable(() => {
    if (!pending) return
    setPending(null)
    drawn.want(undefined)
    if (pending.loads) history.onCancelJump?.()
  })

  useEffect(() => {
    if (!pending) return
    return systemClock.after(JUMP_TIMEOUT_MS, () => {
      cancelJump()
      if (pending.onFail) pending.onFail()
      else toast('Could not reach that message.', 'error')
    })
  }, [pending, cancelJump, toast])

  const jumpToMessage = useStable((messageId: string, options: JumpOptions = {}) => {
    cancelJump()
    const held = indexOfId(history.messages, messageId) >= 0
    // A bot's private reply has a row, but the server knows no such message.
    const loads = !held && !chat.draws(rowSelector(messageId))
    if (loads && !history.onJumpTo) return options.onFail?.()
    if (held || loads) drawn.want(messageId)
    setPending({ ...options, messageId, loads })
    if (loads) history.onJumpTo?.(messageId)
  })

  return { jumpToMessage, cancelJump }
}
