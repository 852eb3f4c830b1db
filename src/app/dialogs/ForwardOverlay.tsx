import { useEffect, useLayoutEffect } from 'react'
import { useMediaClient } from '../../domains/media/index.ts'
import { useConnectionApi } from '../../ground/gateway/connection-context.ts'
import { lazyScreen } from '../../ground/state/lazy-screen.tsx'
import { LazyIsland } from '../../ground/ui/panes/index.ts'
import { ForwardMessageModal, useForwardTarget } from '../../widgets/forwarding/index.ts'

const OpenForward = lazyScreen(() => import('./OpenForward.tsx').then((m) => m.OpenForward))

/** Tells the messages whether they can be forwarded, and draws the dialog while one is held. */
export function ForwardOverlay({ selfId }: { selfId: string }) {
  const { target, closeForward, setSupported } = useForwardTarget()
  const features = useConnectionApi((api) => api.features)
  const media = useMediaClient()
  const forwarding = features.forwarding === true && ForwardMessageModal !== null
  const carries = features.forwardMedia === true && media !== null

  useEffect(() => setSupported({ forwarding, media: carries }), [forwarding, carries, setSupported])
  // Close at a sign-out: the next person must not see the previous person's message.
  useLayoutEffect(() => closeForward, [closeForward])

  return (
    target && (
      <LazyIsland onFail={closeForward}>
        <OpenForward target={target} selfId={selfId} carries={carries} onClose={closeForward} />
      </LazyIsland>
    )
  )
}
