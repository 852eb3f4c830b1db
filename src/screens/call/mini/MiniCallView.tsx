import ArrowDown from 'lucide-react/icons/arrow-down'
import ArrowUp from 'lucide-react/icons/arrow-up'
import PictureInPicture from 'lucide-react/icons/picture-in-picture'
import X from 'lucide-react/icons/x'
import { type FocusEvent, memo, type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { loadCallPrefs, saveCallPrefs, useStored } from '../../../ground/prefs/index.ts'
import { derived, type Source, useSelected } from '../../../ground/state/source.ts'
import { createStore, useOnce, useStore } from '../../../ground/state/store.ts'
import { classNames, IconButton } from '../../../ground/ui/controls/index.ts'
import { giveFocusBack } from '../../../ground/ui/overlay/index.ts'
import { pinnedOnStage, shownVideo } from '../arrangement.ts'
import { NamePill, TileAvatar } from '../tile/NamePill.tsx'
import { useVideo } from '../tile/use-video.ts'
import { useCallView } from '../view.ts'
import styles from './MiniCallView.module.css'
import { pickMiniTile } from './pick.ts'
import { pipSupported, usePictureInPicture } from './picture-in-picture.ts'
import { usePlacement } from './placement.ts'
import { useDrag } from './use-drag.ts'

function useMiniTile(pip: Source<boolean>) {
  const { tiles, arrangement, voices, popout } = useCallView()
  const picked = useMemo(() => {
    let current: string | null = null
    return derived([tiles, arrangement, voices, popout.activeId, pip], () => {
      const [all, arranged, { active, speaking }] = [tiles.get(), arrangement.get(), voices.get()]
      const candidates = all.map((tile) => ({
        ...tile,
        isShare: tile.isScreen || tile.controlSurface,
        hasVideo: shownVideo(tile, arranged) !== null,
      }))
      const poppedOut = popout.activeId.get()
      current = pickMiniTile(candidates, {
        pinned: pinnedOnStage(arranged),
        active,
        current,
        poppedOut,
        videoOnly: pip.get(),
      })
      const tile = all.find(({ id }) => id === current)
      return tile ? { tile, track: shownVideo(tile, arranged), speaking: speaking.has(tile.id) } : null
    })
  }, [tiles, arrangement, voices, popout, pip])
  return useSelected(picked, (mini) => mini)
}

/** When the card hides with the focus inside, the focus goes back to where it came from. */
function useFocusHandBack(card: RefObject<HTMLElement | null>, shown: boolean) {
  const cameFrom = useRef<EventTarget>(null)
  useLayoutEffect(() => {
    const focused = document.activeElement
    if (shown || !(focused instanceof HTMLElement) || !card.current?.contains(focused)) return
    const from = cameFrom.current
    if (from instanceof HTMLElement && from.getClientRects().length > 0) giveFocusBack(from, { preventScroll: true })
    else focused.blur()
  }, [card, shown])
  return ({ currentTarget, relatedTarget }: FocusEvent) => {
    if (!currentTarget.contains(relatedTarget)) cameFrom.current = relatedTarget
  }
}

/** One tile over the page while the call is minimised. Hidden, not removed: its video may be in picture-in-picture. */
export const MiniCallView = memo(function MiniCallView({ onReturn }: { onReturn(): void }) {
  const { minimized, pageHidden } = useCallView()
  const pipStore = useOnce(() => createStore(false))
  const pip = useStore(pipStore)
  const mini = useMiniTile(pipStore)
  const [dismissed, setDismissed] = useState(false)
  if (dismissed && !minimized) setDismissed(false)
  const shown = minimized && !dismissed && !pip && mini !== null

  const card = useRef<HTMLElement>(null)
  const video = useRef<HTMLVideoElement>(null)
  const track = (pip || (shown && !pageHidden) ? mini?.track : null) ?? null
  useVideo(video, track)
  const keepOnTop = usePictureInPicture(video, { track, mustEnd: pip && !(minimized && mini), onChange: pipStore.set })

  const [{ miniViewCorner: corner }, savePrefs] = useStored(loadCallPrefs, saveCallPrefs)
  const { style, cornerNear } = usePlacement(shown, corner)
  const drag = useDrag((centreY) => savePrefs({ miniViewCorner: cornerNear(centreY) }))
  const onFocus = useFocusHandBack(card, shown)
  const atTop = corner === 'top'
  const isShare = mini?.tile.isScreen || mini?.tile.controlSurface

  return createPortal(
    <aside
      ref={card}
      aria-label="Mini call view"
      hidden={!shown}
      data-theme="dark"
      className={classNames(styles.card, mini?.speaking && styles.speaking)}
      style={{ ...style, translate: drag.offset }}
      onFocus={onFocus}
    >
      <video
        ref={video}
        muted
        hidden={!mini?.track}
        className={classNames(isShare ? styles.whole : mini?.tile.isSelf && styles.mirrored)}
      />
      {shown && !mini.track && <TileAvatar tile={mini.tile} size={56} />}
      {shown && <NamePill tile={mini.tile} speaking={mini.speaking} />}
      <button
        type="button"
        className={classNames('bare', styles.return)}
        aria-label={mini ? `Return to call (showing ${mini.tile.name})` : 'Return to call'}
        title="Return to call"
        onClick={onReturn}
        {...drag.handlers}
      />
      <span className={styles.actions}>
        <IconButton
          small
          icon={atTop ? ArrowDown : ArrowUp}
          label={atTop ? 'Move mini view down' : 'Move mini view up'}
          onClick={() => savePrefs({ miniViewCorner: atTop ? 'bottom' : 'top' })}
        />
        {mini?.track && pipSupported() && (
          <IconButton small icon={PictureInPicture} label="Keep on top of other windows" onClick={keepOnTop} />
        )}
        <IconButton small icon={X} label="Hide mini view" onClick={() => setDismissed(true)} />
      </span>
    </aside>,
    document.body,
  )
})
