// The staged update, and the only place where an installer is started.
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { FailedInstall, RestartResult } from '../../bridge/records.ts'
import { errorText } from '../../shared/errors.ts'
import { isRecord } from '../../shared/json.ts'
import { cmpVersion } from '../../shared/version.ts'
import { log } from '../log.ts'
import { endsWithin } from '../shell/steps.ts'
import type { UpdateHost } from './host.ts'
import { markerFile } from './marker-file.ts'
import { installerStillVerified } from './signature.ts'
import type { StagedUpdate } from './staging.ts'

const INSTALL_MARKER = 'pending-install.json'
/** How long to wait for a start error. An installer that runs reports none, and needs this program to quit. */
const INSTALL_ERROR_GRACE_MS = 2000
const SILENT_UPDATE = ['--updated', '/S']
const RELAUNCH = '--force-run'

interface InstallOptions {
  relaunch: boolean
  /** Nobody asked for it, so the page is not told of a failure. */
  silent?: boolean
}

export type Installer = ReturnType<typeof createInstaller>

const codeOf = (error: unknown) => (isRecord(error) && typeof error.code === 'string' ? error.code : 'UNKNOWN')

export function createInstaller(host: UpdateHost) {
  const marker = markerFile(join(host.userDataDir, INSTALL_MARKER))
  let staged: StagedUpdate | null = null
  /** Kept once it has succeeded: a run starts one installer. */
  let start: Promise<RestartResult> | null = null
  let refusedVersion: string | null = null
  /** The system took the last start, and said only afterwards that it had failed. */
  let installErrored = false
  let failedInstall: FailedInstall | null = null

  function forget() {
    staged = null
    marker.remove()
  }

  function refused({ fields }: StagedUpdate, code: string, why: string): RestartResult {
    refusedVersion = fields.version
    log('warn', why)
    return { ok: false, code }
  }

  async function confirm(update: StagedUpdate, started: Promise<void>): Promise<RestartResult> {
    try {
      await endsWithin(INSTALL_ERROR_GRACE_MS, started, host.clock)
      return { ok: true }
    } catch (error) {
      start = null
      installErrored = true
      return refused(update, codeOf(error), `installer failed to start: ${codeOf(error)} ${errorText(error)}`)
    }
  }

  /** Succeeds only once the installer runs. The caller then quits. */
  async function installNow({ relaunch, silent = false }: InstallOptions, update = staged): Promise<RestartResult> {
    if (!update) return { ok: false, code: 'no-installer' }
    if (start) return start
    const { path, fields } = update
    const { version } = fields
    if (!existsSync(path)) return refused(update, 'ENOENT', `installer is gone from disk (${path}) — not attempting`)
    if (!installerStillVerified(path, fields)) {
      log('warn', `installer ${path} no longer matches its verified signature — not running it`)
      forget()
      if (!silent) host.push({ state: 'unverified', version, message: 'hash-mismatch' })
      return { ok: false, code: 'UNVERIFIED' }
    }

    installErrored = false
    marker.write({ version, ts: host.clock.now() })
    try {
      start = confirm(update, host.startDetached(path, relaunch ? [...SILENT_UPDATE, RELAUNCH] : SILENT_UPDATE))
      return start
    } catch (error) {
      const code = codeOf(error)
      if (!silent) host.push({ state: 'error', version, message: `The installer could not be started (${code}).` })
      return refused(update, code, `installer refused to start (${code}) — not elevating, reporting instead`)
    }
  }

  return {
    installNow,
    hasStaged: () => staged !== null,
    installErrored: () => installErrored,

    stageDownloaded(update: StagedUpdate) {
      staged = update
      if (refusedVersion !== update.fields.version) refusedVersion = null
    },

    /** The staged update. One whose file has vanished is forgotten here. */
    ready(): StagedUpdate | null {
      if (staged && !existsSync(staged.path)) forget()
      return staged
    },

    /** The staged version, while its installer has been refused and none runs. */
    awaitingRetry: (): string | null => (!start && staged?.fields.version === refusedVersion ? refusedVersion : null),

    /** A failed install at launch doesn't call for retries: the update is offered anew like any other. */
    clearRefusal() {
      refusedVersion = null
    },

    /** Checks whether the last started install succeeded; returns its version if not. */
    resolveInstallMarker(): string | null {
      const version = marker.take()?.version
      // A still later version may have been installed by hand meanwhile.
      if (typeof version !== 'string' || cmpVersion(version, host.version) <= 0) return null
      failedInstall = { version, runningVersion: host.version }
      log('warn', `update ${version} was handed to the installer but ${host.version} is still running`)
      return version
    },

    takeFailedInstall(): FailedInstall | null {
      const verdict = failedInstall
      failedInstall = null
      return verdict
    },
  }
}
