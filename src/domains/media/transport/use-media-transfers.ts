/*
 * Binds one media core to the life of a view. The core is created once and reads the options
 * through `latest`, so a changed option reaches it without a rebuild. Effects connect it to the
 * page, the account and the direct face, and undo the connection when their inputs change or the
 * view goes away.
 */
import { useEffect, useMemo, useRef } from 'react'
import type { ServerFeatures } from '../../../../shared/frames/index.ts'
import { useLatest } from '../../../ground/state/latest.ts'
import { useEndWithAccount } from '../../../ground/state/private-memory.ts'
import { useOnce } from '../../../ground/state/store.ts'
import type { MediaClient } from '../client.ts'
import { clearDirectNames } from './direct-names.ts'
import { createMediaCore, type MediaCoreOptions } from './media-core.ts'
import type { DirectFace } from './ports.ts'
import { noteAbandonedCopies, removeAbandonedCopies } from './running-uploads.ts'

export interface MediaTransfersOptions extends MediaCoreOptions {
  /** Keep it the same object: another one ends the transfers that are under way. */
  direct?: DirectFace
  features: Pick<ServerFeatures, 'mediaDirect' | 'mediaRerequest'>
  serverUrl: string | null
  selfName: string
  /** A new value means a new sign-in. */
  authEpoch: number
}

/** The media client. It is another object only when `directOn` or `canRequest` changes. */
export function useMediaTransfers(options: MediaTransfersOptions): MediaClient {
  const { direct, features, serverUrl, authEpoch } = options
  const latest = useLatest(options)
  const core = useOnce(() => createMediaCore(() => latest.current, window.palvorin?.media))

  useEffect(() => {
    if (window.palvorin?.media) void removeAbandonedCopies(window.palvorin.media)
    window.addEventListener('pagehide', noteAbandonedCopies)
    return () => window.removeEventListener('pagehide', noteAbandonedCopies)
  }, [])

  // Not at the first draw: the names must outlast a restart.
  const knownEpoch = useRef(authEpoch)
  useEffect(() => {
    // The ref starts with the first epoch, so the first run finds them equal and keeps the names.
    // A step from 0 to 1 clears them.
    if (knownEpoch.current !== authEpoch) clearDirectNames()
    knownEpoch.current = authEpoch
  }, [authEpoch])
  useEndWithAccount(core.client.reset)

  useEffect(() => {
    const store = window.palvorin?.media
    if (!store || !serverUrl) return
    // Read at each call. As a dependency of the effect, a new display name would remove the host
    // and install another.
    const selfName = () => latest.current.selfName
    const selfId = () => latest.current.selfId
    // What `installHost` returns is the effect's cleanup. A new `serverUrl` therefore removes the
    // old host first.
    return direct?.installHost({ store, serverUrl, selfName, selfId, onReceived: core.onReceived })
  }, [core, direct, serverUrl, latest])

  useEffect(() => {
    direct?.setDirectAutoAccept(core.acceptsDirect)
    return () => direct?.setDirectAutoAccept(null)
  }, [core, direct])

  // Needs the server's consent, its address and a direct face, all three.
  const directOn = features.mediaDirect === true && Boolean(serverUrl && direct)
  const canRequest = features.mediaRerequest === true
  return useMemo(() => ({ ...core.client, directOn, canRequest }), [core, directOn, canRequest])
}
