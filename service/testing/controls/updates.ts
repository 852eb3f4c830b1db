/*
 * Binds a context to the publishing functions, so a test can put out a release, an announcement or
 * an Android app without passing the context each time.
 */
import type { Context } from '../../core/context.ts'
import { announceUpdate, publishAndroidApp } from '../../updates/feed.ts'
import { publishRelease, type TestRelease } from '../releases.ts'

export const updateControls = (ctx: Context) => ({
  /** Replaces the last release. */
  publishUpdate: (release: TestRelease) => publishRelease(ctx, release),
  announceUpdate: (version: string) => announceUpdate(ctx, version),
  publishAndroidApp: (versionName: string, apk: Uint8Array) => publishAndroidApp(ctx, versionName, apk),
})
