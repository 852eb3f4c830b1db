import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { testFolder } from '../test-folder.ts'
import { giveUpLoginItem } from './login-item-rules.ts'

const INSTALLED = 'installed/PALVORIN.exe'
const FILES = [INSTALLED, 'installed/Other.exe', 'installed/uninstall Palvorin.EXE', 'unpacked/Palvorin.exe']

test.each([
  { shortcut: 'desktop/Palvorin.LNK', target: INSTALLED, heir: INSTALLED },
  { shortcut: 'menu/Chat/Palvorin.lnk', target: INSTALLED, heir: INSTALLED },
  { shortcut: 'menu/Chat/Deep/Palvorin.lnk', target: INSTALLED, heir: null },
  { shortcut: 'desktop/Palvorin.txt', target: INSTALLED, heir: null },
  { shortcut: 'desktop/Palvorin.lnk', target: 'installed/Other.exe', heir: null },
  { shortcut: 'desktop/Palvorin.lnk', target: 'unpacked/Palvorin.exe', heir: null },
  { shortcut: 'desktop/Palvorin.lnk', target: 'gone/Palvorin.exe', heir: null },
])('with $shortcut leading to $target, the login item goes to $heir', ({ shortcut, target, heir }) => {
  const root = testFolder()
  for (const file of [...FILES, 'desktop/Broken.lnk', shortcut]) {
    mkdirSync(dirname(join(root, file)), { recursive: true })
    writeFileSync(join(root, file), file === shortcut ? JSON.stringify(join(root, target)) : '')
  }
  const pointLoginItemAt = vi.fn()
  for (const ownsLoginItem of [false, true]) {
    giveUpLoginItem({
      exe: join(root, 'stray/Palvorin.exe'),
      ownsLoginItem,
      shortcutFolders: [join(root, 'menu'), join(root, 'desktop')],
      readShortcut: (path) => JSON.parse(readFileSync(path, 'utf8')),
      pointLoginItemAt,
    })
  }
  expect(pointLoginItemAt.mock.calls).toEqual([[heir && join(root, heir)]])
})
