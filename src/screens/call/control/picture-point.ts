export interface Point {
  x: number
  y: number
}

const clamp = (value: number) => Math.min(1, Math.max(0, value))

/** Where the pointer is, as fractions of the picture without its letterbox bars. Null before there is a picture. */
export function picturePoint(video: HTMLVideoElement | null, pointer: { clientX: number; clientY: number }) {
  if (!video) return null
  const box = video.getBoundingClientRect()
  const scale = Math.min(box.width / video.videoWidth, box.height / video.videoHeight)
  const [width, height] = [video.videoWidth * scale, video.videoHeight * scale]
  const x = (pointer.clientX - box.left - (box.width - width) / 2) / width
  const y = (pointer.clientY - box.top - (box.height - height) / 2) / height
  if (!Number.isFinite(x) || !Number.isFinite(y)) return null
  const clamped: Point = { x: clamp(x), y: clamp(y) }
  return { clamped, onPicture: clamped.x === x && clamped.y === y }
}

export type PicturePoint = ReturnType<typeof picturePoint>
