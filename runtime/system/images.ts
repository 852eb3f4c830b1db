import { existsSync, readFileSync } from 'node:fs'
import { serve } from '../serve.ts'

const PNG_SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a])
const WIDTH_AT = 16
const HEIGHT_AT = 20
const HEADER_BYTES = 24

/**
 * Only PNG is read; anything else is an empty image, as bytes that can't be decoded are on Electron. A resized one only
 * says that it is.
 */
function createImage(bytes: Buffer, resized?: Electron.ResizeOptions): Electron.NativeImage {
  const readable = bytes.length >= HEADER_BYTES && bytes.subarray(0, PNG_SIGNATURE.length).equals(PNG_SIGNATURE)
  const png = readable ? bytes : Buffer.alloc(0)
  const side = (at: number) => (readable ? png.readUInt32BE(at) : 0)
  return serve<Electron.NativeImage>('NativeImage', {
    isEmpty: () => !readable,
    getSize: () => ({ width: side(WIDTH_AT), height: side(HEIGHT_AT), ...resized }),
    resize: (size) => createImage(bytes, size),
    toPNG: () => png,
    toDataURL: () => `data:image/png;base64,${png.toString('base64')}`,
  })
}

export const nativeImage = serve<typeof Electron.NativeImage>('nativeImage', {
  createEmpty: () => createImage(Buffer.alloc(0)),
  createFromBuffer: (bytes) => createImage(bytes),
  createFromDataURL: (url) => createImage(Buffer.from(url.slice(url.indexOf(',') + 1), 'base64')),
  createFromPath: (path) => createImage(existsSync(path) ? readFileSync(path) : Buffer.alloc(0)),
})
