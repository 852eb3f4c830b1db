const ATTR = 'data-conversation'

/** For what surrounds the fields in which one writes to that conversation. */
export const conversationMark = (key: string) => ({ [ATTR]: key })

/** Null outside conversations. */
export const conversationAt = (place: Element): string | null => place.closest(`[${ATTR}]`)?.getAttribute(ATTR) ?? null

export const isConversationShown = (key: string): boolean =>
  [...document.querySelectorAll(`[${ATTR}]`)].some(
    (place) => place.getAttribute(ATTR) === key && place.checkVisibility(),
  )
