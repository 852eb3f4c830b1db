// The checks and the signing that come before a release.
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { stringify } from 'yaml'
import { usableKeys, verifyUpdateInfo } from '../main/update/signature.ts'
import type { BuildSettings } from '../shared/build-settings.ts'
import { isLocalOrPrivateHost, parseUrl } from '../shared/server.ts'
import { MANIFEST_FILE } from '../shared/update-manifest.ts'
import { signRelease } from '../shared/update-signing.ts'
import { installerName } from './config.ts'

/** Names that are reserved for examples and tests. */
const PLACEHOLDER_HOST = /(^|\.)(example(\.(com|net|org))?|invalid|test|localhost)$/

function addressProblems(name: string, address: string): string[] {
  const url = parseUrl(address)
  if (url?.protocol !== 'wss:') return [`${name} must be a wss:// address.`]
  const isPlaceholder = PLACEHOLDER_HOST.test(url.hostname) || isLocalOrPrivateHost(url.hostname)
  return isPlaceholder ? [`${name} is a placeholder: ${address}`] : []
}

function keyProblems(updateKeys: BuildSettings['updateKeys']): string[] {
  const keys = Object.entries(updateKeys)
  if (keys.length === 0) return ['updateKeys is empty: this build could never be updated.']
  return keys
    .filter(([id, publicKey]) => usableKeys([publicKey])[0]?.id !== id)
    .map(([id]) => `updateKeys: ${id} is not the id of its public key.`)
}

/** Why a build with these settings must not go out. No later update could fix these problems. */
export const releaseProblems = (settings: BuildSettings): string[] => [
  ...addressProblems('productionServerUrl', settings.productionServerUrl),
  ...addressProblems('relayServerUrl', settings.relayServerUrl),
  ...keyProblems(settings.updateKeys),
]

interface Signing {
  dir: string
  version: string
  secretKey: string
  updateKeys: BuildSettings['updateKeys']
}

/** Writes the feed's manifest for the installer as it is now, once the client's own check has accepted the manifest. */
export function signManifest({ dir, version, secretKey, updateKeys }: Signing): string {
  const file = installerName(version)
  const manifest = signRelease({ version, file, installer: readFileSync(join(dir, file)) }, secretKey)
  const verdict = verifyUpdateInfo(manifest, Object.values(updateKeys))
  if (!verdict.ok) throw new Error(`clients would refuse this signature (${verdict.reason})`)
  writeFileSync(join(dir, MANIFEST_FILE), stringify(manifest, { lineWidth: 0 }))
  return verdict.keyId
}
