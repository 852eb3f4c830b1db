import type { UserRecord } from '../../../shared/frames/index.ts'
import type { ConnectionApi } from '../../ground/gateway/connection-context.ts'
import type { Source } from '../../ground/state/source.ts'
import type { MediaClient } from './client.ts'
import type { DirectApi, FilesApi, MediaSyncApi } from './sync.ts'
import type { TransferView } from './transfer-view.ts'

interface TransferOptions {
  gateway: {
    files: Source<FilesApi>
    media: Source<MediaSyncApi>
    direct: Source<DirectApi>
    connection: Source<ConnectionApi>
  }
  serverUrl: string | null
  authEpoch: number
  self: UserRecord | null
  autoDownload: boolean
}

/** The controls for sending files to one person, and for their transfers. */
export interface DmFiles {
  /** Oldest first; the same list until one of them changes. */
  transfers: readonly TransferView[]
  canAttach: boolean
  /** The ids of the transfers that this machine runs, and of those whose file it keeps. */
  participants: ReadonlySet<string>
  held: ReadonlySet<string>
  onAttach(files: readonly File[]): void
  onAccept(transferId: string): void
  onDecline(transferId: string): void
  onSave(transferId: string): void
  onCancel(transferId: string): void
  onReveal(transferId: string): void
}

export interface Transfers {
  mediaClient: MediaClient
  /** Nothing while the server offers no file transfers. */
  makeDmFiles(userId: string): DmFiles | undefined
  uploadAvatar(file: File): Promise<void>
  clearAvatar(): void
}

/** Everything that moves files and attachments, for one sign-in. Not built yet: there is none. */
export const useTransfers = (_options: TransferOptions): Transfers | null => null
