import type { UpdateStatus } from '../../bridge/records.ts'
import type { Network } from './feed.ts'

/** `packaged` and not installed is `stray`: a build unpacked into some folder, where no installer would write. */
export type CopyKind = 'development' | 'installed' | 'stray'

/** What updating needs of the program and of the system. */
export interface UpdateHost extends Network {
  userDataDir: string
  version: string
  exe: string
  argv: readonly string[]
  /** Public keys in base64. Without any, no update is trusted. */
  trustedKeys: readonly string[]
  copyKind(): CopyKind
  /** Throws when the system refuses at once. Otherwise settles when the process runs, or fails when it didn't start. */
  startDetached(path: string, args: readonly string[]): Promise<void>
  idleSeconds(): number
  hasFocus(): boolean
  push(status: UpdateStatus): void
  quit(): void
}
