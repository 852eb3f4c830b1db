import { join } from 'node:path'
import { app } from 'electron'
import { CH } from '../../bridge/channels.ts'
import { handle } from '../ipc.ts'
import { fetchMobileManifest, readEmojiAnim, readNoiseSuppressionAssets } from '../shell/assets.ts'
import { systemFetch } from '../system-fetch.ts'

const resourcesDir = () => (app.isPackaged ? process.resourcesPath : join(app.getAppPath(), 'resources'))

export function registerMobileAppHandlers(): void {
  handle(CH.mobileApp.getManifest, (serverUrl) => fetchMobileManifest(serverUrl, systemFetch))
}

export function registerNoiseSuppressionHandlers(): void {
  handle(CH.deepfilter.assets, () => readNoiseSuppressionAssets(resourcesDir()))
}

export function registerEmojiHandlers(): void {
  handle(CH.emoji.anim, (name) => readEmojiAnim(resourcesDir(), name))
}
