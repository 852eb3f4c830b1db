import { useEffect, useRef } from 'react'
import { errorText } from '../../../../shared/errors.ts'
import type { Motion } from '../../../domains/media/index.ts'

const MAX_WIDTH = 800 // a tile's, on a sharp screen

interface StillPictureProps extends Motion {
  name: string
  className: string | undefined
}

function draw(canvas: HTMLCanvasElement, frame: ImageBitmap) {
  canvas.width = frame.width
  canvas.height = frame.height
  canvas.getContext('2d')?.drawImage(frame, 0, 0)
}

/** An animated picture's first frame. */
export function StillPicture({ file, size: [width], name, className }: StillPictureProps) {
  const canvas = useRef<HTMLCanvasElement>(null)
  useEffect(() => {
    let isGone = false
    createImageBitmap(file, { resizeWidth: Math.min(width, MAX_WIDTH) })
      .then((frame) => {
        if (canvas.current && !isGone) draw(canvas.current, frame)
        frame.close()
      })
      .catch((error) => console.warn('[media] a picture could not be drawn:', errorText(error)))
    return () => {
      isGone = true
    }
  }, [file, width])
  return <canvas ref={canvas} role="img" aria-label={name} className={className} />
}
