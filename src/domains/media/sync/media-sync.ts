// The gateway's slice for attachments that the server stores. Nothing in it is drawn, so it has no state to select.
import { type Clock, systemClock } from '../../../../shared/clock.ts'
import type { ServerFrame, ServerFrameOf } from '../../../../shared/frames/index.ts'
import { LIVE_WAIT_MS } from '../../../ground/chat/timing.ts'
import type { GatewayChannel } from '../../../ground/gateway/channel.ts'
import { domainContext, type Slice, selectorHook, useSlice } from '../../../ground/gateway/slice.ts'
import { constant } from '../../../ground/state/source.ts'
import type { ReportEvidenceHost } from '../evidence/steps.ts'
import type { DeviceKeyOptions } from '../keys/device-key.ts'
import { createMediaKeys } from '../keys/media-keys.ts'
import type { MediaHolderHost } from '../reserve/serve.ts'
import { createListeners } from '../transport/listeners.ts'
import { createGeneration } from './generation.ts'
import { createMediaHistory } from './history.ts'
import type { MediaLink } from './link.ts'
import { onFirstUse } from './on-first-use.ts'
import { createRerequests } from './rerequests.ts'
import { type UnsentMedia, unsentMediaOf } from './unsent.ts'
import { createUploadGrants } from './uploads.ts'
import { createDownloadUrls } from './urls.ts'
import { createServerUsage } from './usage.ts'

export type MediaEvents = Pick<DeviceKeyOptions, 'onMediaKeyNotice'>

/** Without one of these, the slice does without its feature. */
export interface MediaHosts extends Pick<DeviceKeyOptions, 'deviceKeys'> {
  /**
   * Read anew through `options()` when the holder asks for its host, so it may be absent at first
   * and appear later.
   */
  mediaHolder?: MediaHolderHost
  reportEvidenceHost?: ReportEvidenceHost
  onMediaUnsent?(unsent: UnsentMedia): void
}

export type MediaSyncOptions = MediaEvents & MediaHosts & Pick<GatewayChannel, 'send' | 'awaitLive' | 'selfIdRef'>

/**
 * Builds the parts around one shared link. `options` is called at each use and its result is not
 * stored, so a part works with the options of that moment and not with those of its creation.
 */
function createParts(options: () => MediaSyncOptions, clock: Clock) {
  const signIn = createGeneration()
  const link: MediaLink = {
    send: (frame) => options().send(frame),
    async whenLive() {
      // The watch must begin before the wait. If `reset` runs while `awaitLive` is pending, the
      // result is false even though a connection came, and a request made under the old sign-in is
      // not sent under the next.
      const hasEnded = signIn.watch()
      return (await options().awaitLive(LIVE_WAIT_MS)) && !hasEnded()
    },
    selfId: () => options().selfIdRef.current,
    clock,
  }
  const urls = createDownloadUrls(link)
  // `urls` has to exist first, because `keys` is given `urls.deliver`. `handle` has no case for
  // `media-url`, so such a frame goes to `keys`.
  const keys = createMediaKeys(link, options, urls.deliver)
  return {
    signIn,
    urls,
    keys,
    uploads: createUploadGrants(link, keys.canHold),
    history: createMediaHistory(link),
    usage: createServerUsage(link),
    rerequests: createRerequests(link),
    reconnected: createListeners('[media] reconnect listener failed:'),
    unsent: createListeners<[mediaIds: readonly string[]]>('[media] unsend listener failed:'),
    holder: onFirstUse(async () => {
      const { createReserveHolder } = await import('../reserve/holder.ts')
      return createReserveHolder({ ...link, keys, host: () => options().mediaHolder })
    }),
    evidence: onFirstUse(async () => {
      const { createReportEvidence } = await import('../evidence/queue.ts')
      const host = () => options().reportEvidenceHost
      // A plain `requestUrl` here would end a view's pending wait for the same address with
      // `retry`.
      return createReportEvidence({ ...link, requestUrl: urls.joinOrRequestUrl, host })
    }),
  }
}

export function createMediaSync(options: () => MediaSyncOptions, clock: Clock = systemClock) {
  const parts = createParts(options, clock)
  const { urls, keys, uploads, history, usage, rerequests, reconnected, holder, evidence } = parts

  // Handles a new connection under the same slice. Waits for uploads, addresses, usage and history
  // are not reset here: they go on until an answer or their timeout. `rerequests` is reset before
  // the listeners run, so a bad copy that a listener reports is sent and not held back by a mark
  // from the previous connection.
  function onAuthOk(frame: ServerFrameOf<'auth-ok'>) {
    keys.onAuthOk(frame)
    for (const part of [holder, evidence]) part.interrupt((loaded) => loaded.onAuthOk())
    rerequests.reset()
    reconnected.notify()
    keys.arrived.notify(null)
  }

  function handle(frame: ServerFrame) {
    switch (frame.type) {
      case 'auth-ok':
        return onAuthOk(frame)
      case 'media-upload-grant':
        return uploads.onGrant(frame)
      case 'media-upload-refused':
        return uploads.onRefused(frame)
      case 'media-unavailable':
        // Takes the same way as an address, but `deliver` keeps only good results for later, so a
        // refusal that nobody waits for is dropped.
        return urls.deliver(frame.mediaId, { ok: false, reason: frame.reason, retryAfterMs: frame.retryAfterMs })
      case 'media-request-state':
        return rerequests.onState(frame)
      case 'media-history':
        return history.onPage(frame)
      case 'media-usage':
        return usage.onUsage(frame)
      case 'media-wanted':
      case 'media-reserve-grant':
      case 'media-reserve-refused':
        // Runs at once if the holder's code is loaded. Otherwise the frame is queued, in order,
        // and the first one starts the load.
        return holder.run((loaded) => loaded.handle(frame))
      case 'report-evidence-req':
      case 'report-evidence-grant':
      case 'report-evidence-state':
        return evidence.run((loaded) => loaded.handle(frame))
      case 'dm-deleted':
      case 'group-deleted':
      case 'channel-deleted': {
        const unsent = unsentMediaOf(frame, options().selfIdRef.current)
        // Null means that the frame lists no media ids, so there is nothing to hide or delete.
        if (!unsent) return
        options().onMediaUnsent?.(unsent)
        return parts.unsent.notify(unsent.mediaIds)
      }
      default:
        // Frames without a case above, whatever their type, are left to `keys`.
        return keys.handle(frame)
    }
  }

  // Resets the two lazily loaded parts and drops the frames that still wait for their code. A part
  // that was never needed is not loaded for this.
  function stopServing() {
    for (const part of [holder, evidence]) part.interrupt((loaded) => loaded.reset())
  }

  return {
    state: constant({}),
    actions: {
      requestUpload: uploads.requestUpload,
      prepareChannelEpoch: keys.prepareChannelEpoch,
      requestUrl: urls.requestUrl,
      requestMediaHistory: history.requestMediaHistory,
      onKeysArrived: keys.arrived.subscribe,
      onReconnect: reconnected.subscribe,
      onUnsent: parts.unsent.subscribe,
      ...usage.actions,
      ...rerequests.actions,
    },
    handle,
    // Ends the sign-in. Moving the generation on makes calls still pending in `whenLive` come back
    // false, and the resets then give up the waits that were already asked. Dropping a part from
    // this list would let its answers or memory reach the next sign-in.
    reset() {
      parts.signIn.next()
      stopServing()
      for (const part of [keys, rerequests, uploads, usage, urls, history]) part.reset()
    },
    // Starting does nothing by itself; it only hands back the function that stops the work.
    start: () => stopServing,
  }
}

/**
 * Derived from the returned object, so a new action appears here without a second declaration.
 */
export type MediaSyncApi = ReturnType<typeof createMediaSync>['actions']

export const useMediaSync = (options: MediaSyncOptions): Slice<MediaSyncApi> => useSlice(options, createMediaSync)

export const MediaSyncContext = domainContext<MediaSyncApi>('useMediaSyncApi')
export const useMediaSyncApi = selectorHook(MediaSyncContext)
