// When the system starts us at sign-in, nobody is waiting for a window: the best moment to install.
import { basename, dirname, join, resolve } from 'node:path'
import { errorText } from '../../shared/errors.ts'
import { isRecord } from '../../shared/json.ts'
import { LINK_SCHEME } from '../../shared/product.ts'
import { cmpVersion } from '../../shared/version.ts'
import { log } from '../log.ts'
import { launchedHidden } from '../shell/login-item-rules.ts'
import type { UpdateHost } from './host.ts'
import type { Installer } from './installer.ts'
import { markerFile } from './marker-file.ts'
import { verifyDownloadedUpdate } from './signature.ts'
import type { StagedUpdate, Staging } from './staging.ts'

/**
 * Names the version last tried at launch. It stays after a failed start and goes once that version
 * is running, which limits each version to one try at launch.
 */
const LAUNCH_ATTEMPT_FILE = 'launch-install.json'
/** The installer starts us again without `--hidden`. */
const RELAUNCH_HIDDEN_FILE = 'relaunch-hidden.json'
const RELAUNCH_HIDDEN_TTL_MS = 10 * 60_000

interface Launch extends Pick<UpdateHost, 'argv' | 'version' | 'trustedKeys'> {
  record: Record<string, unknown> | null
  /**
   * Comes straight from a file and is only compared with `===`, so a value of the wrong type
   * simply matches nothing.
   */
  attemptedVersion: unknown
  failedVersion: string | null
  verifiedDir: string
}

type LaunchInstallDecision = { install: true; update: StagedUpdate } | { install: false; reason: string }

const skip = (reason: string): LaunchInstallDecision => ({ install: false, reason })

const isLinkLaunch = (argv: readonly string[]) => argv.some((argument) => argument.startsWith(`${LINK_SCHEME}:`))

/**
 * The first check that fails names the reason. Those that need only the record and the command
 * line come first, and the installer is read last, so an ordinary start isn't held up by hashing.
 */
async function decideLaunchInstall(launch: Launch): Promise<LaunchInstallDecision> {
  if (isLinkLaunch(launch.argv)) return skip('link-launch')
  const { manifest, installer } = launch.record ?? {}
  if (!isRecord(manifest) || typeof installer !== 'string' || installer === '') return skip('nothing-staged')
  if (typeof manifest.version !== 'string') return skip('nothing-staged')
  if (cmpVersion(manifest.version, launch.version) <= 0) return skip('not-newer')
  if (!launchedHidden(launch.argv)) return skip('visible-launch')
  if (manifest.version === launch.attemptedVersion) return skip('already-attempted')
  if (manifest.version === launch.failedVersion) return skip('failed-before')

  const path = resolve(installer)
  // The installer must lie exactly two levels down, as in `verified-update/1/Setup-2.0.0.exe`.
  // `resolve` has already removed any `..`, and letter case is ignored in this comparison.
  if (dirname(dirname(path)).toLowerCase() !== resolve(launch.verifiedDir).toLowerCase()) return skip('outside-dir')
  const verdict = await verifyDownloadedUpdate(manifest, path, launch.trustedKeys)
  if (!verdict.ok) return skip(verdict.reason)
  // The name can be compared only now, as the fields come from the verified manifest. A correct
  // installer that was renamed in its folder is refused too.
  if (basename(path) !== verdict.fields.file) return skip('outside-dir')
  return { install: true, update: { path, fields: verdict.fields } }
}

export function createLaunchInstall(host: UpdateHost, installer: Installer, staging: Staging) {
  const attempt = markerFile(join(host.userDataDir, LAUNCH_ATTEMPT_FILE))
  const relaunchHidden = markerFile(join(host.userDataDir, RELAUNCH_HIDDEN_FILE))
  let wasRelaunchedHidden: boolean | undefined

  function decide() {
    // Takes the marker off the disk, so it must run before `install` writes a new one. It runs
    // even if the launch is then skipped, because it also records the failed install for later
    // reporting.
    const failedVersion = installer.resolveInstallMarker()
    const attemptedVersion = attempt.read()?.version
    if (attemptedVersion === host.version) attempt.remove()
    const record = staging.readStagedRecord()
    return decideLaunchInstall({ ...host, record, attemptedVersion, failedVersion, verifiedDir: staging.dir })
  }

  async function install(update: StagedUpdate): Promise<boolean> {
    const { version } = update.fields
    // Both notes must be on disk before the installer starts, since the next process may be the
    // one to read them. The attempt note stays if the start fails, the hidden one doesn't.
    attempt.write({ version, ts: host.clock.now() })
    relaunchHidden.write({ ts: host.clock.now() })
    log('info', `installing staged update ${version} at launch, before any window`)
    // The update is passed along directly, so this works without `stageDownloaded` having been
    // called in this run.
    const result = await installer.installNow({ relaunch: true, silent: true }, update)
    if (result.ok) {
      host.quit()
      return true
    }
    const why = installer.installErrored() ? 'async error' : result.code
    log('warn', `launch install of ${version} did not start (${why}) — opening normally`)
    installer.clearRefusal()
    // Left in place, it would make this run, which now opens normally, report itself as relaunched
    // hidden.
    relaunchHidden.remove()
    return false
  }

  function takeRelaunchHidden(): boolean {
    const ts = relaunchHidden.take()?.ts
    const now = host.clock.now()
    // A time in the future means the clock was set back, and its age can't be trusted. An age of
    // exactly ten minutes is already too old.
    return typeof ts === 'number' && ts <= now && now - ts < RELAUNCH_HIDDEN_TTL_MS
  }

  return {
    /** True when an installer runs and the program is quitting. */
    async installStagedAtLaunch(): Promise<boolean> {
      if (host.copyKind() !== 'installed') return false
      try {
        const decision = await decide()
        // The inner `await` matters: without it a rejection from `install` would escape the catch
        // below and reach the caller.
        if (decision.install) return await install(decision.update)
        if (decision.reason !== 'nothing-staged') log('info', `launch install skipped (${decision.reason})`)
      } catch (error) {
        log('warn', `launch install check threw, opening normally: ${errorText(error)}`)
      }
      return false
    },

    /** Whether an install at launch has just started this process, which then stays in the tray. */
    consumeRelaunchHidden(): boolean {
      // A remembered false isn't looked up again, since `??=` only replaces undefined or null.
      wasRelaunchedHidden ??= takeRelaunchHidden()
      return wasRelaunchedHidden
    },
  }
}
