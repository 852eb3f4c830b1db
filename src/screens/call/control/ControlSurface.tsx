import { type PointerEvent, type RefObject, type SyntheticEvent, useEffect, useLayoutEffect, useRef } from 'react'
import { holdRemoteControl } from '../../../domains/calls/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { useOnce } from '../../../ground/state/store.ts'
import { takeNoClickBehind } from '../../../ground/ui/controls/index.ts'
import {
  endAll,
  happensByItself,
  isTextEntry,
  listen,
  noteWriting,
  noteWritingEnds,
  useBackLayer,
} from '../../../ground/ui/overlay/index.ts'
import styles from './Control.module.css'
import { picturePoint } from './picture-point.ts'
import { createRemoteKeyboard, POPOVER } from './remote-keyboard.ts'
import { createRemotePointer, type SendFrame } from './remote-pointer.ts'

interface ControlSurfaceProps {
  videoRef: RefObject<HTMLVideoElement | null>
  /** Returns whether the frame was sent. */
  onFrame: SendFrame
  onRelease(): void
  /** False while the call is minimised. */
  active?: boolean
}

const keepFromTile = (event: SyntheticEvent) => event.stopPropagation()

/** Lies over a shared picture, directly inside its tile, and sends the pointer and the keys to the other machine. */
export function ControlSurface({ videoRef, onFrame, onRelease, active = true }: ControlSurfaceProps) {
  const layer = useRef<HTMLDivElement>(null)
  const tile = () => layer.current?.parentElement
  const send = useStable(onFrame)
  const releaseAll = useStable((): void => {
    keyboard.releaseAll()
    pointer.releaseAll()
  })
  const onEscape = useStable((): void => {
    releaseAll()
    onRelease()
  })
  const pointer = useOnce(() => createRemotePointer(send))
  // If control ends in mid-sentence, the rest of it must not become a message.
  const noteWritingHere = () => layer.current && noteWriting(layer.current)
  const keyboard = useOnce(() => createRemoteKeyboard({ send, tile, onForward: noteWritingHere, onEscape }))
  const onKeyDown = useStable((event: KeyboardEvent) => active && keyboard.keyDown(event))
  /** The press under way sends nothing, also when the pointer moves before it is let go. */
  const isRefused = useRef(false)
  const onPress = useStable((event: Event) => {
    keyboard.notePointerPress(event)
    isRefused.current = event.target === layer.current // until it arrives there: the page may refuse it
  })

  useEffect(
    () =>
      endAll(
        listen(window, 'pointerdown', onPress, true),
        listen(window, 'keydown', onKeyDown, true),
        listen(window, 'keyup', keyboard.keyUp, true),
        listen(window, 'blur', releaseAll),
        pointer.cancelMove,
      ),
    [keyboard, pointer, onPress, onKeyDown, releaseAll],
  )
  useEffect(() => {
    const surface = layer.current
    return active ? endAll(holdRemoteControl(), releaseAll, () => noteWritingEnds(surface)) : undefined
  }, [active, releaseAll])
  useBackLayer(active, 'block', null)
  /** A hand on its way to the other screen would press what is laid out in its place, and write into this one. */
  const keepFromPage = useStable((surface: Element) => {
    if (!active || !happensByItself()) return
    takeNoClickBehind(surface)
    if (!isTextEntry(document.activeElement)) noteWriting(surface) // also after a click on the toolbar
  })
  useLayoutEffect(() => {
    const surface = layer.current
    return () => void (surface && keepFromPage(surface))
  }, [keepFromPage])

  const pointOf = (event: PointerEvent) => picturePoint(videoRef.current, event)

  function onPointerDown(event: PointerEvent) {
    noteWritingHere() // what is typed next is for the other machine
    isRefused.current = document.querySelector(POPOVER) !== null // it only closes that
    if (isRefused.current) return
    const focused = document.activeElement
    if (focused instanceof HTMLElement && !tile()?.contains(focused)) focused.blur()
    const point = pointOf(event)
    if (!point?.onPicture) return
    event.currentTarget.setPointerCapture(event.pointerId)
    pointer.press(event.button, point.clamped)
  }

  function onPointerMove(event: PointerEvent) {
    if (event.buttons === 0) isRefused.current = false
    pointer.move(pointOf(event), isRefused.current ? 0 : event.buttons)
  }

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the keys are taken on the whole window
    <div
      ref={layer}
      role="application"
      aria-label="Remote screen"
      title="You are controlling this screen — press Esc to release"
      className={`control-surface ${styles.surface}`}
      onPointerDown={onPointerDown}
      onPointerMove={onPointerMove}
      onPointerUp={(event) => pointer.release(event.button, pointOf(event)?.clamped)}
      onPointerCancel={pointer.releaseAll}
      onLostPointerCapture={pointer.releaseAll}
      onWheel={pointer.wheel}
      onClick={keepFromTile}
      onDoubleClick={keepFromTile}
      onContextMenu={(event) => {
        event.preventDefault()
        keepFromTile(event)
      }}
    />
  )
}
