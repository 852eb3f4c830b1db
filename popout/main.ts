import type { CodeView } from '../shared/code-windows.ts'
import { guardPresses } from '../src/ground/ui/controls/press-guard.ts'
import { startSecretJoin } from './secret/join.ts'
import { startSecretQr } from './secret/qr.ts'
import { startSecretRestore } from './secret/restore.ts'
import { startStreamPopout } from './stream.ts'

// None loads on first use: the main process calls a view as soon as the page has loaded.
const CODE_VIEWS: Record<string, () => void> = {
  '#secret-qr': startSecretQr,
  '#secret-join': startSecretJoin,
  '#secret-restore': startSecretRestore,
} satisfies Record<`#${CodeView}`, unknown>

guardPresses()
const start = CODE_VIEWS[location.hash] ?? startStreamPopout
start()
