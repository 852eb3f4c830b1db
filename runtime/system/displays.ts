import { serveEmitter } from '../events.ts'
import { PROGRAMS } from '../native/programs.ts'
import { options, playsNativeModules } from '../options.ts'
import { serve } from '../serve.ts'
import { appearance, openWindows } from '../windows/browser-window.ts'
import { nativeImage } from './images.ts'

const ONE_PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='

export const DESKTOP = { width: 1920, height: 1080 }
export const cursor = { x: 0, y: 0 }

export const display = serve<Electron.Display>('Display', {
  id: 1,
  scaleFactor: options.scaleFactor ?? 1,
  size: DESKTOP,
  bounds: { x: 0, y: 0, ...DESKTOP },
  workArea: { x: 0, y: 0, width: 1920, height: 1040 },
})

export const screen = serveEmitter<Electron.Screen>('screen', {
  getPrimaryDisplay: () => display,
  getAllDisplays: () => [display],
  getCursorScreenPoint: () => ({ ...cursor }),
  dipToScreenPoint: (point) => point,
  screenToDipPoint: (point) => point,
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
    display_id: id.startsWith('screen:') ? String(display.id) : '',
    thumbnail: nativeImage.createFromBuffer(Buffer.from(ONE_PIXEL, 'base64')),
  })

const SOURCES = {
  screen: () => [source('screen:0:0', 'Entire screen')],
  window: () => [
    ...[...openWindows].map(({ served }) => source(served.getMediaSourceId(), served.getTitle())),
    ...Object.values(playsNativeModules ? PROGRAMS : []).map(({ sourceId, title }) => source(sourceId, title)),
  ],
}

export const desktopCapturer = serve<Electron.DesktopCapturer>('desktopCapturer', {
  getSources: async ({ types }) => types.flatMap((type) => SOURCES[type]()),
})
