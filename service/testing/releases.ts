// Publishing to the update feed, as our release process does or as someone who took the feed over would.
import { stringify } from 'yaml'
import { MANIFEST_FILE, type SignedManifest } from '../../shared/update-manifest.ts'
import { signRelease } from '../../shared/update-signing.ts'
import type { Context } from '../core/context.ts'
import { announceUpdate, publishAndroidApp, publishFile } from '../updates.ts'

export interface TestRelease {
  version: string
  installer: string
  /** The secret half of an update key. */
  signedWith: string
  /** Laid over the manifest after it was signed. */
  forged?: Partial<Record<keyof SignedManifest, unknown>>
  /** Served in place of the installer that was signed. */
  swapped?: string
}

export const publishing = (ctx: Context) => ({
  /** Takes the place of the last one. */
  publishUpdate({ version, installer, signedWith, forged, swapped = installer }: TestRelease) {
    const file = `Palvorin Setup ${version}.exe`
    const manifest = signRelease({ version, file, installer: Buffer.from(installer) }, signedWith)
    publishFile(ctx, file, swapped)
    publishFile(ctx, MANIFEST_FILE, stringify({ ...manifest, ...forged }))
  },
  announceUpdate: (version: string) => announceUpdate(ctx, version),
  publishAndroidApp: (versionName: string, apk: Uint8Array) => publishAndroidApp(ctx, versionName, apk),
})
