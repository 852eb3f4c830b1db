import { type RefObject, useEffect } from 'react'

/** Plays the track on the element. Without a track the element holds nothing, so nothing is drawn for it. */
export function useVideo(video: RefObject<HTMLVideoElement | null>, track: MediaStreamTrack | null): void {
  useEffect(() => {
    const element = video.current
    if (!element || !track) return
    element.srcObject = new MediaStream([track])
    // A muted video is refused only when the next track has already replaced it.
    element.play().catch(() => {})
    return () => {
      element.srcObject = null
    }
  }, [video, track])
}
