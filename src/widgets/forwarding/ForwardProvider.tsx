import { createContext, type ReactNode, useCallback, useContext, useMemo, useState } from 'react'
import type { ForwardTarget } from './types.ts'

interface ForwardOpener {
  open(target: ForwardTarget): void
  /** Attachments can go along, so a message without text can be forwarded too. */
  carriesMedia: boolean
}

interface HeldForward {
  target: ForwardTarget | null
  closeForward(): void
  setSupported(support: { forwarding: boolean; media: boolean }): void
}

// Two contexts, so that opening a forward redraws no message.
const OpenContext = createContext<ForwardOpener | null>({ open() {}, carriesMedia: false })
const TargetContext = createContext<HeldForward>({ target: null, closeForward() {}, setSupported() {} })

/** Holds the one message that is being forwarded. */
export function ForwardProvider({ children }: { children?: ReactNode }) {
  const [target, setTarget] = useState<ForwardTarget | null>(null)
  const [forwarding, setForwarding] = useState(false)
  const [media, setMedia] = useState(false)

  const closeForward = useCallback(() => setTarget(null), [])
  const setSupported = useCallback<HeldForward['setSupported']>((support) => {
    setForwarding(support.forwarding)
    setMedia(support.media)
  }, [])

  const opener = useMemo(() => (forwarding ? { open: setTarget, carriesMedia: media } : null), [forwarding, media])
  const held = useMemo(() => ({ target, closeForward, setSupported }), [target, closeForward, setSupported])
  return (
    <OpenContext value={opener}>
      <TargetContext value={held}>{children}</TargetContext>
    </OpenContext>
  )
}

/** Null while forwarding isn't supported: a message then offers no Forward action. */
export const useForwardMessage = () => useContext(OpenContext)

export const useForwardTarget = () => useContext(TargetContext)
