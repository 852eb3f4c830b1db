import { useEffect, useMemo } from 'react'
import { useStable } from '../../ground/state/latest.ts'
import { useOnce, useStore } from '../../ground/state/store.ts'
import type { ShowToast } from '../../ground/ui/feedback/index.ts'
import { downloadPercentOf, type InstallFailure, pickBanner } from './banner.ts'
import { createUpdates, type UpdateBridge } from './updates.ts'

export interface AutoUpdate {
  /** An update is ready, and nothing prevents installing it. */
  downloaded: boolean
  version: string | undefined
  /** Null while nothing is being downloaded. */
  downloadPercent: number | null
  failedInstall: InstallFailure | null
  cannotSelfUpdate: boolean
  dismissFailedInstall(): void
  /** Starts the installer when there is one to start, by way of `install` if given, else asks the feed again. */
  retryFailedInstall(install?: () => unknown): Promise<void>
  /** Shows its own error and returns false when it fails. */
  restart(): Promise<boolean>
}

export function useAutoUpdate(toast: ShowToast, bridge: UpdateBridge | undefined = window.palvorin): AutoUpdate {
  const latestToast = useStable(toast)
  const updates = useOnce(() => createUpdates(bridge, latestToast))
  useEffect(() => updates.listen(), [updates])
  const state = useStore(updates.state)

  return useMemo(() => {
    const banner = pickBanner(state)
    return {
      downloaded: banner?.kind === 'restart',
      version: state.status?.version,
      downloadPercent: downloadPercentOf(state),
      failedInstall: banner?.kind === 'failed' ? { version: banner.version, reason: banner.reason } : null,
      cannotSelfUpdate: banner?.kind === 'cannot-update',
      dismissFailedInstall: updates.dismiss,
      retryFailedInstall: updates.retry,
      restart: updates.restart,
    }
  }, [state, updates])
}
