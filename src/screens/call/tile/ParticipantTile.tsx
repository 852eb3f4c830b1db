import Hand from 'lucide-react/icons/hand'
import PictureInPicture2 from 'lucide-react/icons/picture-in-picture-2'
import { type MouseEvent, memo, useRef } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { useSelected } from '../../../ground/state/source.ts'
import { Button, classNames } from '../../../ground/ui/controls/index.ts'
import { happenedInside, useContextMenu } from '../../../ground/ui/overlay/index.ts'
import { SignalIndicator } from '../../../widgets/calls/index.ts'
import { pinnedOnStage, shownVideo } from '../arrangement.ts'
import type { CallTile } from '../tiles.ts'
import { useCallView } from '../view.ts'
import { silencedReason } from './audibility.ts'
import { FullscreenBar } from './FullscreenBar.tsx'
import { toggleFullscreen, useIsFullscreen } from './fullscreen.ts'
import { MemberSound, useListening } from './MemberSound.tsx'
import { NamePill, TileAvatar } from './NamePill.tsx'
import styles from './Tile.module.css'
import { TileButtons } from './TileButtons.tsx'
import { TileContextMenu } from './TileContextMenu.tsx'
import { Controlling, RequestControl } from './TileControl.tsx'
import { useVideo } from './use-video.ts'

export type TilePlace = 'grid' | 'stage' | 'strip'

export function useHandUp({ pid, isSelf, isScreen }: CallTile): boolean {
  const { reactions } = useCallView().engine.room
  return useSelected(
    reactions,
    ({ selfHandUp, raisedHands }) => !isScreen && (isSelf ? selfHandUp : raisedHands.has(pid)),
  )
}

function useTileState(tile: CallTile) {
  const { engine, arrangement, voices, popout } = useCallView()
  return {
    ...useSelected(arrangement, (now) => ({ track: shownVideo(tile, now), pinned: pinnedOnStage(now) === tile.id })),
    speaking: useSelected(voices, ({ speaking }) => speaking.has(tile.id)),
    poppedOut: useSelected(popout.activeId, (id) => id === tile.id),
    controlling: useSelected(
      engine.control.state,
      (roles) => tile.controlSurface && roles.controllingPeer === tile.pid,
    ),
  }
}

/** A person's camera or shared screen. A member's camera tile also plays their sound. */
export const ParticipantTile = memo(function ParticipantTile({ tile, place }: { tile: CallTile; place: TilePlace }) {
  const { pin, minimized, pageHidden } = useCallView()
  const { track, pinned, speaking, poppedOut, controlling } = useTileState(tile)
  const element = useRef<HTMLDivElement>(null)
  const video = useRef<HTMLVideoElement>(null)
  const isFullscreen = useIsFullscreen(element)
  const onFullscreen = () => toggleFullscreen(element.current)
  const menu = useContextMenu()
  // Under remote control a right-click belongs to the other computer.
  const hasMenu = !tile.isSelf && !controlling
  const showsVideo = track !== null && !poppedOut
  const paused = !tile.isSelf && !controlling && (minimized || pageHidden)
  useVideo(video, showsVideo && !paused ? track : null)

  function onDoubleClick(event: MouseEvent) {
    const onButton = event.target instanceof Element && event.target.closest('button, [role="toolbar"]')
    if (!controlling && !onButton && happenedInside(event)) onFullscreen()
  }

  function takeStage() {
    pin(tile.id)
    element.current?.focus({ preventScroll: true })
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a group, but not one of form fields
    <div
      ref={element}
      role="group"
      aria-label={tile.name}
      tabIndex={-1}
      className={classNames(styles.tile, speaking && styles.speaking, pinned && !controlling && styles.pinned)}
      data-theme="dark"
      data-tile-id={tile.id}
      data-place={place}
      onDoubleClick={onDoubleClick}
      onContextMenu={hasMenu ? menu.open : undefined}
    >
      <video
        ref={video}
        muted
        hidden={!showsVideo}
        className={classNames(tile.isSelf && !tile.isScreen && styles.mirrored)}
      />
      {!showsVideo && !poppedOut && <TileAvatar tile={tile} />}
      {place === 'strip' && !isFullscreen && (
        <button
          type="button"
          className={classNames('bare', styles.cover)}
          aria-label={`Focus ${tile.name}`}
          onClick={takeStage}
        />
      )}
      {poppedOut && <PoppedOut />}
      <RaisedHand tile={tile} />
      {tile.isSelf ? <NamePill tile={tile} speaking={speaking} /> : <Member tile={tile} speaking={speaking} />}
      {/* The control surface would lie over them, and send their clicks to the other computer. */}
      {!controlling && <TileButtons {...{ tile, showsVideo, poppedOut, hasMenu, isFullscreen, onFullscreen }} />}
      {tile.controlSurface && !controlling && <RequestControl tile={tile} />}
      {controlling && <Controlling {...{ tile, video, isFullscreen, onFullscreen }} />}
      {isFullscreen && !controlling && <FullscreenBar onExit={onFullscreen} />}
      {hasMenu && menu.isOpen && <TileContextMenu {...menu.popover} tile={tile} onFullscreen={onFullscreen} />}
    </div>
  )
})

function Member({ tile, speaking }: { tile: CallTile; speaking: boolean }) {
  const { quality } = useCallView().engine.room
  const listening = useListening(tile.pid)
  const silenced = tile.audioTrackIds ? silencedReason(tile.personName, listening) : null
  const signal = !tile.isScreen && <SignalIndicator quality={quality} peerId={tile.pid} />
  return (
    <>
      <MemberSound {...{ tile, listening, speaking, silenced }} />
      <NamePill {...{ tile, speaking, silenced, signal }} />
    </>
  )
}

function RaisedHand({ tile }: { tile: CallTile }) {
  if (!useHandUp(tile)) return null
  return (
    <span role="img" aria-label="Hand raised" title={`${isolate(tile.name)} raised their hand`} className={styles.hand}>
      <Hand className="icon s" aria-hidden />
    </span>
  )
}

function PoppedOut() {
  const { popout } = useCallView()
  return (
    <div className={styles.poppedOut}>
      <PictureInPicture2 className="icon xl" aria-hidden />
      <span>Popped out</span>
      <Button className="small" onClick={popout.close}>
        Bring back
      </Button>
    </div>
  )
}
