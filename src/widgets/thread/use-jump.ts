import { useEffect, useLayoutEffect, useState } from 'react'
import { systemClock } from '../../../shared/clock.ts'
import { useStable } from '../../ground/state/latest.ts'
import { useToast } from '../../ground/ui/feedback/index.ts'
import type { ChatScroll } from './use-chat-scroll.ts'

const JUMP_TIMEOUT_MS = 8000

interface JumpOptions {
  chat: ChatScroll
  /** Asks for a message that isn't drawn; answers whether it may come. */
  loadAround(messageId: string): boolean
  cancelLoad?(): void
}

function scrollAndFlash(chat: ChatScroll, messageId: string): boolean {
  const row = chat.scrollToSelector(`[data-mid="${CSS.escape(messageId)}"]`)
  if (!row) return false
  row.classList.remove('jump-flash')
  row.getBoundingClientRect() // a layout in between lets the animation play again
  row.classList.add('jump-flash')
  return true
}

/** Moves the thread to a message, and waits for its row where that has to be loaded first. */
export function useJump({ chat, loadAround, cancelLoad }: JumpOptions) {
  const toast = useToast()
  const [pending, setPending] = useState<{ messageId: string } | null>(null)

  // After every draw: any of them may bring the row.
  useLayoutEffect(() => {
    if (pending && scrollAndFlash(chat, pending.messageId)) setPending(null)
  })

  useEffect(() => {
    if (!pending) return
    return systemClock.after(JUMP_TIMEOUT_MS, () => {
      setPending(null)
      toast('Could not reach that message.', 'error')
    })
  }, [pending, toast])

  const cancelJump = useStable(() => {
    if (!pending) return
    setPending(null)
    cancelLoad?.()
  })

  const jumpToMessage = useStable((messageId: string) => {
    cancelJump()
    if (!scrollAndFlash(chat, messageId) && loadAround(messageId)) setPending({ messageId })
  })

  return { jumpToMessage, cancelJump }
}
