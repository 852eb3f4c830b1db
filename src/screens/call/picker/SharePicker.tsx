import { useEffect } from 'react'
import { lazyScreen } from '../../../ground/state/lazy-screen.tsx'
import { pick, useSelected } from '../../../ground/state/source.ts'
import { LazyIsland } from '../../../ground/ui/panes/index.ts'
import { useCallView } from '../view.ts'

const ScreenPicker = lazyScreen(() => import('./ScreenPicker.tsx').then((m) => m.ScreenPicker))

/** Draws the picker while the share asks for it. */
export function SharePicker() {
  const { session, engine } = useCallView()
  const { share } = engine
  const { showPicker, shareSettings } = useSelected(share.state, pick('showPicker', 'shareSettings'))
  const isAlone = useSelected(session.state, ({ peerCount }) => peerCount === 0)
  useEffect(() => {
    if (isAlone) share.closePicker() // whoever joins next isn't one of those for whom the screen was meant
  }, [isAlone, share])
  if (!showPicker) return null
  return (
    <LazyIsland onFail={share.closePicker}>
      <ScreenPicker initial={shareSettings ?? undefined} onConfirm={share.confirmShare} onCancel={share.closePicker} />
    </LazyIsland>
  )
}
