import { type MouseEvent, useRef } from 'react'
import { happenedInside } from '../../../ground/ui/overlay/index.ts'

const GROUND = `.group-msg, .group-msg-gutter, .group-msg-time-hover, .group-msg-body, .group-msg-content,
  .group-msg-head, .group-reactions, .invite-embeds`

/** The row's empty frame: none of its words, names, chips or controls. */
const isReplyGround = (target: EventTarget) => target instanceof Element && target.matches(GROUND)

/** A double-click on the row's ground replies, and selects no word. */
export function useDoubleClickReply(reply: (() => void) | undefined) {
  const pressed = useRef<EventTarget | null>(null)
  if (!reply) return undefined
  return {
    onMouseDown(event: MouseEvent) {
      pressed.current = event.detail > 1 && isReplyGround(event.target) ? event.target : null
      if (pressed.current) event.preventDefault()
    },
    onDoubleClick({ target }: MouseEvent) {
      if (target === pressed.current) reply()
    },
  }
}

/** Selected text, links, pictures and text fields have menus of their own. */
export function asksForRowMenu(event: MouseEvent): boolean {
  if (event.defaultPrevented || !happenedInside(event) || getSelection()?.toString().trim()) return false
  return !(event.target instanceof Element && event.target.closest('a, img, .composer-editable'))
}
