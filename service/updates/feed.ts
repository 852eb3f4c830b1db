// The update feed: a folder of files, empty until a release is published.
import { FEED_PATH } from '../../shared/update-manifest.ts'
import type { Context } from '../core/context.ts'
import type { Domain } from '../core/domain.ts'
import { get, json, type Reply, refusal } from '../core/http.ts'
import { transientTable } from '../store/table.ts'

const ANDROID_PATH = `${FEED_PATH}android/`

/** By their URL-encoded path. */
const files = transientTable<Reply['body']>()
const phoneApps = transientTable<{ versionName: string; path: string; size: number }>()

export function publishFile(ctx: Context, name: string, content: Reply['body']): void {
  files(ctx).set(FEED_PATH + encodeURIComponent(name), content)
}

/** To every socket: a client that isn't signed in, or was refused as too old, needs the news most. */
export function announceUpdate(ctx: Context, version: string): void {
  for (const peer of ctx.peers) peer.send({ type: 'update-available', version })
}

export function publishAndroidApp(ctx: Context, versionName: string, apk: Uint8Array): void {
  const path = `${ANDROID_PATH}${encodeURIComponent(`palvorin-${versionName}.apk`)}`
  files(ctx).set(path, apk)
  phoneApps(ctx).set('android', { versionName, path, size: apk.length })
}

export const updates: Domain = {
  routes: [
    get(`${ANDROID_PATH}latest.json`, (ctx, { url }) => {
      const app = phoneApps(ctx).get('android')
      if (!app) return refusal(404, 'not-found')
      return json({ versionName: app.versionName, apkUrl: url.origin + app.path, size: app.size })
    }),
    get(`${FEED_PATH}*`, (ctx, { url }) => {
      const body = files(ctx).get(url.pathname)
      if (body === undefined) return refusal(404, 'not-found')
      return { status: 200, headers: { 'content-type': 'application/octet-stream' }, body }
    }),
  ],
}
