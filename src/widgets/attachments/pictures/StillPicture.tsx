import { useEffect, useRef } from 'react'
import { errorText } from '../../../../shared/errors.ts'
import { firstFrame, type Motion, whileOnScreen } from '../../../domains/media/index.ts'

const MAX_WIDTH = 800 // a tile's, on a sharp screen

interface StillPictureProps extends Motion {
  name: string
  className: string | undefined
}

/** Returns what takes it away again. */
function drawFirstFrame(canvas: HTMLCanvasElement, file: Blob, width: number) {
  const surface = canvas.getContext('bitmaprenderer')
  const away = new AbortController()
  firstFrame(file, width, away.signal)
    .then((frame) => {
      canvas.width = frame.width
      canvas.height = frame.height
      surface?.transferFromImageBitmap(frame)
    })
    .catch((error) => away.signal.aborted || console.warn('[media] a picture could not be drawn:', errorText(error)))
  return () => {
    away.abort()
    surface?.transferFromImageBitmap(null)
  }
}

/** An animated picture's first frame. It takes memory only while it is on the screen. */
export function StillPicture({ file, size: [width], name, className }: StillPictureProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useEffect(() => {
    const { current } = canvas
    if (!current) return
    return whileOnScreen(current, () => drawFirstFrame(current, file, Math.min(width, MAX_WIDTH)))
  }, [file, width])
  return <canvas ref={canvas} role="img" aria-label={name} className={className} />
}
