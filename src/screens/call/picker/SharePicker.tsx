import { useEffect } from 'react'
import { useStable } from '../../../ground/state/latest.ts'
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
  // Once all for whom the screen was meant have left, whoever joins next isn't one of them.
  const onPeople = useStable((count: number) => {
    if (count === 0) share.closePicker()
  })
  const peerCount = useSelected(session.state, (call) => call.peerCount)
  useEffect(() => onPeople(peerCount), [onPeople, peerCount])
  if (!showPicker) return null
  return (
    <LazyIsland onFail={share.closePicker}>
      <ScreenPicker initial={shareSettings ?? undefined} onConfirm={share.confirmShare} onCancel={share.closePicker} />
    </LazyIsland>
  )
}
