import { serveEmitter } from '../events.ts'
import { serve, serveClass } from '../serve.ts'
import { display } from './displays.ts'

const ICON_SIDE = 32

interface TrayIcon {
  served: Electron.Tray
  toolTip: string
  menu: Electron.Menu | null
  balloons: { title: string; content: string }[]
}

export const trayIcons = new Set<TrayIcon>()

function createTray() {
  const served = serveEmitter<Electron.Tray>('Tray', {
    setToolTip: (toolTip) => void Object.assign(icon, { toolTip }),
    setContextMenu: (menu) => void Object.assign(icon, { menu }),
    // As on Windows, a balloon whose icon has another size than the display asks for isn't shown.
    displayBalloon({ title, content, icon: image }) {
      const side = ICON_SIDE * display.scaleFactor
      if (typeof image === 'object' && image.getSize().width !== side) return
      icon.balloons.push({ title, content })
    },
    destroy: () => void trayIcons.delete(icon),
    isDestroyed: () => !trayIcons.has(icon),
  })
  const icon: TrayIcon = { served, toolTip: '', menu: null, balloons: [] }
  trayIcons.add(icon)
  return served
}

export const Tray = serveClass<typeof Electron.Tray>('Tray', createTray)

function createItem({ label = '', type = 'normal', enabled = true, click }: Electron.MenuItemConstructorOptions) {
  const item: Electron.MenuItem = serve<Electron.MenuItem>('MenuItem', {
    label,
    type,
    enabled,
    click: () => click?.(item, undefined, {}),
  })
  return item
}

const createMenu = (items: Electron.MenuItem[] = []) => serveEmitter<Electron.Menu>('Menu', { items })
const isItem = (entry: object): entry is Electron.MenuItem => 'commandId' in entry

let applicationMenu: Electron.Menu | null = null

export const Menu = serveClass<typeof Electron.Menu>('Menu', () => createMenu(), {
  buildFromTemplate: (template) => createMenu(template.map((entry) => (isItem(entry) ? entry : createItem(entry)))),
  getApplicationMenu: () => applicationMenu,
  setApplicationMenu: (menu) => {
    applicationMenu = menu
  },
})
