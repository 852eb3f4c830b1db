// Publishing to the update feed, as our release process does or as someone who took the feed over would.
import { stringify } from 'yaml'
import { MANIFEST_FILE, type SignedManifest } from '../../shared/update-manifest.ts'
import { signRelease } from '../../shared/update-signing.ts'
import type { Context } from '../core/context.ts'
import { publishFile } from '../updates/feed.ts'

export interface TestRelease {
  version: string
  installer: string
  /** The secret half of an update key. */
  signedWith: string
  /** Fields that are changed in the manifest after it was signed. */
  forged?: Partial<Record<keyof SignedManifest, unknown>>
  /** Served in place of the installer that was signed. */
  swapped?: string
}

export function publishRelease(
  ctx: Context,
  { version, installer, signedWith, forged, swapped = installer }: TestRelease,
): void {
  const file = `Palvorin Setup ${version}.exe`
  const manifest = signRelease({ version, file, installer: Buffer.from(installer) }, signedWith)
  publishFile(ctx, file, swapped)
  publishFile(ctx, MANIFEST_FILE, stringify({ ...manifest, ...forged }))
}
