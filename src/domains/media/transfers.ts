import { useEffect } from 'react'
import type { UserRecord } from '../../../shared/frames/index.ts'
import type { ConnectionApi } from '../../ground/gateway/connection-context.ts'
import { useLatest } from '../../ground/state/latest.ts'
import { useEndWithAccount } from '../../ground/state/private-memory.ts'
import { type Source, useSelected } from '../../ground/state/source.ts'
import { useOnce } from '../../ground/state/store.ts'
import type { ShowToast } from '../../ground/ui/feedback/index.ts'
import type { FriendsApi } from '../friends/index.ts'
import type { MediaClient } from './client.ts'
import { createDesktopDirectHost } from './direct/desktop-host.ts'
import type { DirectApi } from './direct/direct-sync.ts'
import type { FilesApi } from './files/file-sync.ts'
import { createFileTransfers, type DmFiles } from './files/file-transfers.ts'
import type { MediaSyncApi } from './sync/index.ts'
import type { DirectFace } from './transport/ports.ts'
import { useMediaTransfers } from './transport/use-media-transfers.ts'

interface Gateway {
  friends: Source<FriendsApi>
  files: Source<FilesApi>
  media: Source<MediaSyncApi>
  direct: Source<DirectApi>
  connection: Source<ConnectionApi>
}

interface TransferOptions {
  gateway: Gateway
  serverUrl: string | null
  authEpoch: number
  self: UserRecord | null
  autoDownload: boolean
  toast: ShowToast
}

export interface Transfers extends Pick<FilesApi, 'uploadAvatar' | 'clearAvatar'> {
  mediaClient: MediaClient
  /** Absent while the server offers no file transfers. */
  makeDmFiles?(userId: string): Source<DmFiles>
}

const roomAccessOf = ({ connection }: Gateway) => ({
  getIceServers: () => connection.get().getIceServers(),
  getSessionId: () => connection.get().getSessionId(),
})

function directFaceOf(gateway: Gateway): DirectFace {
  const { setDirectHost, ...direct } = gateway.direct.get()
  return {
    ...direct,
    installHost(options) {
      setDirectHost(createDesktopDirectHost({ ...options, ...roomAccessOf(gateway) }))
      return () => setDirectHost(null)
    },
  }
}

function useFileTransfers({ gateway, serverUrl, self, toast }: TransferOptions, relayMaxBytes = 0) {
  const selfName = self?.displayName ?? ''
  const settings = useLatest({ ...roomAccessOf(gateway), serverUrl: serverUrl ?? '', selfName, relayMaxBytes, toast })
  const transfers = useOnce(() => createFileTransfers(gateway.files, () => settings.current))
  // biome-ignore lint/correctness/useExhaustiveDependencies: nothing that runs may outlive its server
  useEffect(() => transfers.reset, [transfers, serverUrl])
  useEndWithAccount(transfers.reset)
  return transfers
}

/** Everything that moves files and attachments, for one sign-in. */
export function useTransfers(options: TransferOptions): Transfers {
  const { gateway, serverUrl, authEpoch, self, autoDownload } = options
  const features = useSelected(gateway.connection, (connection) => connection.features)
  const mediaClient = useMediaTransfers({
    media: gateway.media.get(),
    direct: useOnce(() => directFaceOf(gateway)),
    features,
    serverUrl,
    authEpoch,
    selfId: self?.id ?? null,
    selfName: self?.displayName ?? '',
    isFriend: (userId) => gateway.friends.get().friends.some((friend) => friend.userId === userId),
    autoDownload,
  })
  const { makeDmFiles } = useFileTransfers(options, features.relayMaxBytes)
  const { uploadAvatar, clearAvatar } = gateway.files.get()
  const filesOn = features.fileP2p || features.fileRelay
  return { mediaClient, uploadAvatar, clearAvatar, makeDmFiles: filesOn ? makeDmFiles : undefined }
}
