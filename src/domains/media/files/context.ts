import type { Bridge } from '../../../../bridge/api.ts'
import type { Clock } from '../../../../shared/clock.ts'
import type { Source } from '../../../ground/state/source.ts'
import type { Store } from '../../../ground/state/store.ts'
import type { ShowToast } from '../../../ground/ui/feedback/index.ts'
import type { FileRoom } from '../channel/types.ts'
import type { FilesApi } from './file-sync.ts'

export type Disk = Bridge['files']

/** Read at each use, so that work which began earlier sees the current values. */
export interface FileSettings extends Pick<FileRoom, 'serverUrl' | 'getSessionId'> {
  getIceServers(): FileRoom['iceServers']
  selfName: string
  /** 0 when the server relays nothing. */
  relayMaxBytes: number
  toast: ShowToast
}

export interface FileContext {
  files: Source<FilesApi>
  settings(): FileSettings
  disk(): Disk
  /** The ids of the transfers that this device runs, and of those whose file it has saved. */
  participants: Store<ReadonlySet<string>>
  held: Store<ReadonlySet<string>>
  clock: Clock
}

export interface SendLocal {
  kind: 'send'
  file: File
  sha256: string
}

export interface ReceiveLocal {
  kind: 'receive'
  /** The main process's grant for the place that the person chose. */
  saveId: string
}

/** This device's own part in a transfer. */
export type TransferLocal = SendLocal | ReceiveLocal

export const UNREADABLE_TEXT = 'Could not read that file.'
export const OFFLINE_TEXT = 'You’re offline. Try again once you’re connected.'
