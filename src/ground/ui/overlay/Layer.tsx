import { type ReactNode, useLayoutEffect } from 'react'
import { createPortal } from 'react-dom'
import { useOnce } from '../../state/store.ts'
import { endAll, listen } from './events.ts'

function createHost() {
  const host = document.createElement('div')
  host.style.display = 'contents'
  return host
}

/** A video draws nothing inside itself. */
export const isVideoFullscreen = (): boolean => document.fullscreenElement instanceof HTMLVideoElement

function moveToFront(host: HTMLElement) {
  const front = isVideoFullscreen() ? document.body : (document.fullscreenElement ?? document.body)
  if (host.contains(front) || host.parentElement === front) return
  const focused = host.querySelector<HTMLElement>(':focus')
  front.append(host)
  focused?.focus({ preventScroll: true })
}

/** A component of its own, so that the host is on the page before any effect of the content measures or focuses. */
function Attach({ host }: { host: HTMLElement }) {
  useLayoutEffect(() => {
    moveToFront(host)
    return endAll(
      listen(document, 'fullscreenchange', () => moveToFront(host)),
      () => host.remove(),
    )
  }, [host])
  return null
}

/** Draws its content at the end of the page, or inside the element in full screen: nothing outside that one shows. */
export function Layer({ children }: { children: ReactNode }) {
  const host = useOnce(createHost)
  return (
    <>
      <Attach host={host} />
      {createPortal(children, host)}
    </>
  )
}
