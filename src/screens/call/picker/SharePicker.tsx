import { lazyScreen } from '../../../ground/state/lazy-screen.tsx'
import { pick, useSelected } from '../../../ground/state/source.ts'
import { LazyIsland } from '../../../ground/ui/panes/index.ts'
import { useCallView } from '../view.ts'

const ScreenPicker = lazyScreen(() => import('./ScreenPicker.tsx').then((m) => m.ScreenPicker))

/** Draws the picker while the share asks for it. */
export function SharePicker() {
  const { share } = useCallView().engine
  const { showPicker, shareSettings } = useSelected(share.state, pick('showPicker', 'shareSettings'))
  if (!showPicker) return null
  return (
    <LazyIsland onFail={share.closePicker}>
      <ScreenPicker initial={shareSettings ?? undefined} onConfirm={share.confirmShare} onCancel={share.closePicker} />
    </LazyIsland>
  )
}
