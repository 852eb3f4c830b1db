import type { FailedInstall, UpdateStatus } from '../../../bridge/records.ts'

/** What the main process has reported about updates. */
interface UpdateState {
  /** The last status that the main process sent. */
  status: UpdateStatus | null
  /** The last run handed an update to the installer, and the installation failed. */
  startupFailure: FailedInstall | null
  /** The installer wouldn't start when the person asked for the restart. */
  blocked: { version: string } | null
  unverified: { version: string } | null
  selfUpdatable: boolean
}

export interface InstallFailure {
  version: string
  reason?: 'unverified'
}

type BannerChoice =
  { kind: 'cannot-update' } | { kind: 'restart'; version: string | undefined } | ({ kind: 'failed' } & InstallFailure)

export const NO_FAILURES = { startupFailure: null, blocked: null, unverified: null }
export const NOTHING_HEARD: UpdateState = { ...NO_FAILURES, status: null, selfUpdatable: true }

export const withStatus = (state: UpdateState, status: UpdateStatus): UpdateState => ({
  ...state,
  status,
  unverified: status.state === 'unverified' ? { version: status.version ?? '' } : state.unverified,
})

export function withBlocked(state: UpdateState): UpdateState {
  // A version that is still downloading isn't the one whose installer was refused.
  const tried = state.status?.state === 'downloading' ? undefined : state.status?.version
  return { ...state, blocked: { version: tried ?? state.blocked?.version ?? '' } }
}

export function pickBanner(state: UpdateState): BannerChoice | null {
  const { status, blocked, unverified, startupFailure } = state
  if (!state.selfUpdatable) return { kind: 'cannot-update' }
  const ready = status?.state === 'downloaded' ? status : null
  const isSuperseded = Boolean(ready?.version) && ready?.version !== blocked?.version
  if (blocked && !isSuperseded) return { kind: 'failed', version: blocked.version }
  if (ready) return { kind: 'restart', version: ready.version }
  if (unverified) return { kind: 'failed', version: unverified.version, reason: 'unverified' }
  return startupFailure && { kind: 'failed', version: startupFailure.version }
}

export const retryAction = ({ status, blocked }: UpdateState): 'install' | 'recheck' =>
  blocked || status?.state === 'downloaded' ? 'install' : 'recheck'

export const downloadPercentOf = ({ status }: UpdateState): number | null =>
  status?.state === 'downloading' ? Math.min(100, Math.max(0, Math.round(status.percent ?? 0))) : null

/** Goes right after the word "update". */
export const versionSuffix = (version: string | undefined): string => (version ? ` v${version}` : '')
