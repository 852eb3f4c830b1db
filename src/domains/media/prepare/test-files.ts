function paint(surface: CanvasRenderingContext2D | OffscreenCanvasRenderingContext2D | null, w: number, h: number) {
  if (!surface) throw new Error('no drawing surface')
  const colours = surface.createLinearGradient(0, 0, w, h)
  colours.addColorStop(0, 'teal')
  colours.addColorStop(1, 'orange')
  surface.fillStyle = colours
  surface.fillRect(0, 0, w, h)
}

export async function testPicture(w: number, h: number, name = 'photo.jpg'): Promise<File> {
  const canvas = new OffscreenCanvas(w, h)
  paint(canvas.getContext('2d'), w, h)
  return new File([await canvas.convertToBlob({ type: 'image/jpeg' })], name, { type: 'image/jpeg' })
}

/** 64 by 48 pixels. */
export async function testVideo(): Promise<File> {
  const canvas = Object.assign(document.createElement('canvas'), { width: 64, height: 48 })
  const painting = setInterval(() => paint(canvas.getContext('2d'), 64, 48), 20)
  const recorder = new MediaRecorder(canvas.captureStream(), { mimeType: 'video/webm' })
  const parts: Blob[] = []
  recorder.ondataavailable = ({ data }) => {
    if (data.size > 0) parts.push(data)
    if (parts.length >= 4 && recorder.state === 'recording') recorder.stop()
  }
  recorder.start(50)
  await new Promise((resolve) => recorder.addEventListener('stop', resolve))
  clearInterval(painting)
  return new File(parts, 'clip.webm', { type: 'video/webm' })
}
