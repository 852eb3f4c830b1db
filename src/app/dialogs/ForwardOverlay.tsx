/*
 * Publishes what kind of forwarding the connection allows, opens the forward dialog while a target
 * is held, and keeps a list of the forwards posted from it. The dialog closes once it has posted,
 * so the list lives here, outside it, and one ForwardVerdict per entry can report the outcome
 * later.
 */
import { useEffect, useRef, useState } from 'react'
import { useMediaClient } from '../../domains/media/index.ts'
import { useConnectionApi } from '../../ground/gateway/connection-context.ts'
import { lazyScreen } from '../../ground/state/lazy-screen.tsx'
import { useEndWithAccount } from '../../ground/state/private-memory.ts'
import { LazyIsland } from '../../ground/ui/panes/index.ts'
import { useForwardTarget } from '../../widgets/forwarding/index.ts'
import { ForwardVerdict, type PostedForward } from './ForwardVerdict.tsx'

const OpenForward = lazyScreen(() => import('./OpenForward.tsx').then((m) => m.OpenForward))

/** Tells the messages whether they can be forwarded, draws the dialog while one is held, and follows what it posts. */
export function ForwardOverlay({ selfId }: { selfId: string }) {
  const { target, closeForward, setSupported } = useForwardTarget()
  const features = useConnectionApi((api) => api.features)
  const media = useMediaClient()
  const forwarding = features.forwarding === true
  // Media needs both the server's feature and a media client. Without either, text can still be
  // forwarded.
  const carries = features.forwardMedia === true && media !== null

  useEffect(() => setSupported({ forwarding, media: carries }), [forwarding, carries, setSupported])
  useEndWithAccount(closeForward)

  const [posts, setPosts] = useState<readonly (PostedForward & { serial: number })[]>([])
  // A ref, so that two posts before the next render still get different numbers. The nonce could
  // not serve as the key, since it may be missing.
  const serials = useRef(0)
  const follow = (posted: PostedForward) => {
    const serial = ++serials.current
    setPosts((held) => [...held, { ...posted, serial }])
  }
  // Compares by identity, so it must be given the very object held in the list, not the one passed
  // to follow, which was copied.
  const forget = (posted: PostedForward) => setPosts((held) => held.filter((other) => other !== posted))

  return (
    <>
      {target && (
        <LazyIsland onFail={closeForward}>
          <OpenForward target={target} selfId={selfId} carries={carries} onPosted={follow} onClose={closeForward} />
        </LazyIsland>
      )}
      {posts.map((posted) => (
        <ForwardVerdict key={posted.serial} posted={posted} onTold={() => forget(posted)} />
      ))}
    </>
  )
}
