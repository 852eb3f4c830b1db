import type { CallLinkAction } from '../../bridge/records.ts'
import { type DeepLink, linkIn } from './link-forms.ts'

interface LinkHost {
  showAndFocus(): void
  callToast: { clear(): void; isOwnLink(token: string | null): boolean; isOwnDecline(call: CallLinkAction): boolean }
  push(link: DeepLink): void
}

const PUSH_ORDER = ['call', 'invite', 'bot'] as const satisfies DeepLink['kind'][]

/** Hands each link to the page once. While there is no loaded page, the newest link of each kind waits. */
export function createDeepLinks({ showAndFocus, callToast, push }: LinkHost) {
  const held = new Map<DeepLink['kind'], DeepLink>()
  let rendererLoaded = false

  function follow(link: DeepLink) {
    if (link.kind === 'call' && !callToast.isOwnLink(link.token)) return showAndFocus()
    const call = link.kind === 'call' ? link.call : null
    if (!call || !callToast.isOwnDecline(call)) showAndFocus()
    if (call) callToast.clear()
    if (call?.action === 'open') return
    if (rendererLoaded) push(link)
    else held.set(link.kind, link)
  }

  return {
    /** This process's own command line. */
    handleProtocolArgs(commandLine: readonly string[]) {
      const link = linkIn(commandLine)
      if (link) follow(link)
    },

    /** Whoever starts the program again wants to see it, with or without a link. */
    onSecondInstance(commandLine: readonly string[]) {
      const link = linkIn(commandLine)
      if (link) follow(link)
      else showAndFocus()
    },

    /** The page must have subscribed by its load event: the bridge keeps nothing for a late listener. */
    onRendererLoaded() {
      rendererLoaded = true
      for (const link of PUSH_ORDER.flatMap((kind) => held.get(kind) ?? [])) push(link)
      held.clear()
    },

    onRendererGone() {
      rendererLoaded = false
    },
  }
}
