// From the feed's manifest to a verified, staged installer.
import { dirname, join } from 'node:path'
import type { SignedUpdateFields } from '../../shared/update-manifest.ts'
import { cmpVersion } from '../../shared/version.ts'
import { log } from '../log.ts'
import { pathlessErrorText } from '../pathless-error.ts'
import { type Feed, type Manifest, openFeed } from './feed.ts'
import type { UpdateHost } from './host.ts'
import type { Installer } from './installer.ts'
import { isSameDigest, type RefusalReason, refusalOfFile, verifyUpdateInfo } from './signature.ts'
import { discard, type Staging } from './staging.ts'

/** Outlives the staged copy, which every start wipes, so that one release is downloaded once. */
const CACHED_DOWNLOAD = join('update-cache', 'installer.download')

/** What went wrong, or null. The page has been told already. */
type CheckFailure = string | null

interface Check {
  address: string
  cancel: AbortController
  ended: Promise<CheckFailure>
}

const manifestKeyOf = ({ version, files, palvorinSignature, palvorinSignatureKeyId }: Manifest) =>
  JSON.stringify([version, files, palvorinSignature, palvorinSignatureKeyId])

export function createChecker(host: UpdateHost, installer: Installer, staging: Staging) {
  const download = join(host.userDataDir, CACHED_DOWNLOAD)
  let refusedManifest: string | null = null
  let running: Check | null = null

  /** An error or a refused newer release must not hide an update that is still ready. */
  function reassertStaged(unlessVersion?: string) {
    const version = installer.ready()?.fields.version
    if (version && version !== unlessVersion) host.push({ state: 'downloaded', version })
  }

  function reportUnverified(version: string, message: RefusalReason | 'unchanged') {
    host.push({ state: 'unverified', version, message })
    reassertStaged(version)
  }

  function refuseUnverified(version: string, reason: RefusalReason) {
    const isAboutFile = reason === 'unreadable' || reason === 'hash-mismatch'
    const what = isAboutFile
      ? 'the downloaded file could not be verified against its signature'
      : 'its signature did not verify'
    log('warn', `update ${version} REFUSED: ${what} (${reason})`)
    reportUnverified(version, reason)
  }

  function refuseManifest(manifest: Manifest, reason: RefusalReason) {
    const key = manifestKeyOf(manifest)
    if (key === refusedManifest) return reportUnverified(manifest.version, 'unchanged')
    refusedManifest = key
    refuseUnverified(manifest.version, reason)
  }

  function isStaged(fields: SignedUpdateFields) {
    const staged = installer.ready()?.fields
    return staged?.version === fields.version && isSameDigest(staged, fields)
  }

  async function fetchInstaller(feed: Feed, fields: SignedUpdateFields) {
    const isCached = (await refusalOfFile(download, fields)) === null
    if (isCached) return
    const { version } = fields
    host.push({ state: 'downloading', version })
    await feed.download(fields, download, (percent) => host.push({ state: 'downloading', version, percent }))
  }

  async function follow(feed: Feed) {
    const manifest = await feed.manifest()
    const { version } = manifest
    // An old release is properly signed too, and may have a hole that the feed's keeper would like back.
    if (cmpVersion(version, host.version) <= 0) return discard(dirname(download))
    // Before the download: the name and the size that steer it are signed.
    const verdict = verifyUpdateInfo(manifest, host.trustedKeys)
    if (!verdict.ok) return refuseManifest(manifest, verdict.reason)
    const { fields, keyId } = verdict
    if (isStaged(fields)) return reassertStaged()

    await fetchInstaller(feed, fields)
    const copy = await staging.stageVerifiedCopy(download, fields)
    if (!copy.ok) return refuseUnverified(version, copy.reason)
    log('info', `update ${version} signature verified (key ${keyId})`)
    const update = { path: copy.path, fields }
    installer.stageDownloaded(update)
    staging.writeStagedRecord(update, manifest)
    const tidied = staging.pruneVerifiedCopies(update)
    host.push({ state: 'downloaded', version })
    await tidied
  }

  function reportError(message: string) {
    console.warn(`[updater] ${message}`)
    log('warn', `updater error: ${message}`)
    host.push({ state: 'error', message })
    reassertStaged()
  }

  async function run(address: string, cancelled: AbortSignal, before: Check | null): Promise<CheckFailure> {
    await before?.ended
    try {
      await follow(openFeed(address, host, cancelled))
      return null
    } catch (error) {
      if (cancelled.aborted) return null
      reportError(pathlessErrorText(error))
      return pathlessErrorText(error)
    } finally {
      if (running?.cancel.signal === cancelled) running = null
    }
  }

  const cancel = () => running?.cancel.abort()

  return {
    cancel,
    /** Checks never overlap: one of the same feed is joined, one of another (which may never answer) is ended first. */
    check(address: string): Promise<CheckFailure> {
      if (running?.address === address && !running.cancel.signal.aborted) return running.ended
      cancel()
      const controller = new AbortController()
      running = { address, cancel: controller, ended: run(address, controller.signal, running) }
      return running.ended
    },
  }
}
