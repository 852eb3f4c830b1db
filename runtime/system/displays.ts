import { serveEmitter } from '../events.ts'
import { serve } from '../serve.ts'
import { appearance, openWindows } from '../windows/browser-window.ts'
import { nativeImage } from './images.ts'

const ONE_PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

const display = serve<Electron.Display>('Display', {
  id: 1,
  scaleFactor: 1,
  size: { width: 1920, height: 1080 },
  bounds: { x: 0, y: 0, width: 1920, height: 1080 },
  workArea: { x: 0, y: 0, width: 1920, height: 1040 },
})

export const screen = serveEmitter<Electron.Screen>('screen', {
  getPrimaryDisplay: () => display,
  getAllDisplays: () => [display],
})

export const nativeTheme = serveEmitter<Electron.NativeTheme>('nativeTheme', {
  get shouldUseDarkColors() {
    return appearance.colorScheme === 'dark'
  },
})

const source = (id: string, name: string) =>
  serve<Electron.DesktopCapturerSource>('DesktopCapturerSource', {
    id,
    name,
    thumbnail: nativeImage.createFromBuffer(Buffer.from(ONE_PIXEL, 'base64')),
  })

const SOURCES = {
  screen: () => [source('screen:0:0', 'Entire screen')],
  window: () => [...openWindows].map(({ served }) => source(served.getMediaSourceId(), served.getTitle())),
}

export const desktopCapturer = serve<Electron.DesktopCapturer>('desktopCapturer', {
  getSources: async ({ types }) => types.flatMap((type) => SOURCES[type]()),
})
