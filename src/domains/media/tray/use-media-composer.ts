import { useEffect, useMemo } from 'react'
import { useLatest } from '../../../ground/state/latest.ts'
import { useEndWithAccount } from '../../../ground/state/private-memory.ts'
import { useSelected } from '../../../ground/state/source.ts'
import { setVoicePlayerSelf } from '../voice/page-player.ts'
import { disposeAllTrays, inflightSends, itemsOf, retentionCache, trayCache } from './shelves.ts'
import { applySwitches } from './switches.ts'
import { createTray } from './tray.ts'
import type { MediaComposer, MediaComposerOptions } from './types.ts'

/** What is staged in a conversation's composer before it is sent. */
export function useMediaComposer(options: MediaComposerOptions): MediaComposer {
  const { cacheKey, sendKey, files, videos, notes } = options
  const latest = useLatest(options)
  const tray = useMemo(() => createTray(() => ({ ...latest.current, cacheKey, sendKey })), [latest, cacheKey, sendKey])
  useEffect(() => tray.show(), [tray])
  // biome-ignore lint/correctness/useExhaustiveDependencies: only whether each kind is on matters
  useEffect(() => applySwitches(latest.current), [tray, Boolean(files), Boolean(videos), notes.voice, notes.video])

  const pending = useSelected(trayCache, () => itemsOf(cacheKey))
  return {
    ...tray.actions,
    pending,
    preparing: pending.some(({ status }) => status === 'preparing'),
    directOnly: pending.some((item) => item.directOnly),
    inflight: useSelected(inflightSends, (sends) => sends[sendKey] ?? null),
    retentionOverride: useSelected(retentionCache, (picks) => picks[cacheKey]),
  }
}

/** For the root: what is staged, being sent or played ends with its account. */
export function useComposerIdentityReset(selfId: string | null): void {
  useEndWithAccount(disposeAllTrays)
  useEffect(() => setVoicePlayerSelf(selfId), [selfId])
}
