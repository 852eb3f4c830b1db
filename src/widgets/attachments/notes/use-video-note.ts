import { type RefObject, useEffect, useRef, useState } from 'react'
import { useVideo, type Video, type VideoSlot, voicePlayer } from '../../../domains/media/index.ts'
import type { CardProps } from '../types.ts'

const VISIBLE_SHARE = 0.5

const OPENED_NOTE: VideoSlot = { holder: null }

/** "paused" is a pause of the playback with sound. */
type Playback = 'loop' | 'sound' | 'paused'

function useMostlyVisible(element: RefObject<Element | null>): boolean {
  const [visible, setVisible] = useState(false)
  useEffect(() => {
    const observer = new IntersectionObserver(
      (changes) => setVisible((changes.at(-1)?.intersectionRatio ?? 0) >= VISIBLE_SHARE),
      { threshold: VISIBLE_SHARE },
    )
    if (element.current) observer.observe(element.current)
    return () => observer.disconnect()
  }, [element])
  return visible
}

/** A stored note loops while it is on the screen, and gives its memory back when it leaves. */
function useSilentLoop({ opened, shown, src }: Video, visible: boolean, isSilent: boolean) {
  useEffect(() => {
    if (visible && shown === 'ready') opened.openIfFree()
  }, [opened, visible, shown])
  useEffect(() => {
    if (!visible && src && isSilent) opened.release()
  }, [opened, visible, src, isSilent])
}

export function useVideoNote({ attachment, senderId }: CardProps) {
  const video = useVideo(OPENED_NOTE, attachment, senderId)
  const { src, opened } = video
  const circle = useRef<HTMLButtonElement>(null)
  const element = useRef<HTMLVideoElement>(null)
  // Belongs to one opening of the video: the next one begins silent.
  const [chosen, setChosen] = useState<{ src: string | null; playback: Playback }>()
  const playback = src && chosen?.src === src ? chosen.playback : 'loop'
  // A tap may open a note that is mostly out of sight, and it must stay open until its sound is on.
  const [isTapped, setTapped] = useState(false)
  useSilentLoop(video, useMostlyVisible(circle), playback === 'loop' && !isTapped)

  useEffect(() => {
    if (!src) return
    if (playback === 'paused') element.current?.pause()
    else element.current?.play().catch(() => {}) // a pause or another source interrupted it; errors have their event
  }, [src, playback])
  useEffect(() => voicePlayer.subscribe(() => voicePlayer.getState().status === 'playing' && setChosen(undefined)), [])

  async function tap() {
    if (playback !== 'loop') return setChosen({ src, playback: playback === 'sound' ? 'paused' : 'sound' })
    setTapped(true)
    const isOpen = await video.fetchAndOpen()
    setTapped(false)
    if (!isOpen) return
    voicePlayer.stop()
    if (element.current) element.current.currentTime = 0
    setChosen({ src: opened.view.get().src, playback: 'sound' })
  }

  return { video, playback, circle, element, tap, backToLoop: () => setChosen(undefined) }
}
