import { type RefObject, useEffect, useRef } from 'react'
import { listen } from '../../../ground/ui/overlay/index.ts'

export const pipSupported = (): boolean => document.pictureInPictureEnabled === true

const warn = (error: unknown) => console.warn('[mini-call] picture-in-picture refused', error)

function leave(video: HTMLVideoElement | null) {
  if (video && document.pictureInPictureElement === video) document.exitPictureInPicture().catch(warn)
}

interface PipOptions {
  /** What the element plays. */
  track: MediaStreamTrack | null
  mustEnd: boolean
  onChange(pip: boolean): void
}

/** Returns the function that hands the video to the platform's floating window. */
export function usePictureInPicture(
  video: RefObject<HTMLVideoElement | null>,
  { track, mustEnd, onChange }: PipOptions,
) {
  const stopWaiting = useRef<() => void>(null)

  useEffect(() => {
    const element = video.current
    if (!element) return
    element.onenterpictureinpicture = () => onChange(true)
    element.onleavepictureinpicture = () => onChange(false)
    return () => leave(element)
  }, [video, onChange])
  useEffect(() => {
    if (mustEnd) leave(video.current)
  }, [video, mustEnd])
  // biome-ignore lint/correctness/useExhaustiveDependencies: a waiting request was meant for the former track
  useEffect(() => () => stopWaiting.current?.(), [track])

  return function request() {
    stopWaiting.current?.()
    const element = video.current
    if (element?.videoWidth === 0) stopWaiting.current = listen(element, 'resize', request)
    else element?.requestPictureInPicture().catch(warn)
  }
}
