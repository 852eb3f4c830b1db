// What the page, a local document, can't read for itself.

import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { HttpResult, NoiseSuppressionAssets } from '../../bridge/records.ts'
import { parseJson } from '../../shared/json.ts'
import { httpBase } from '../../shared/server.ts'
import { answerText } from '../answer-text.ts'
import { type Fetch, isAllowedServerUrl } from '../session/auth-post.ts'
import { withTimeLimit } from '../time-limit.ts'

const MAX_BASENAME = 64
/** Code points in hexadecimal, which also keeps every read inside the folder. */
const BASENAME_RE = /^[0-9a-f]+(-[0-9a-f]+)*$/
const MANIFEST_TIMEOUT_MS = 15_000
const NO_ANSWER: HttpResult = { status: 0, body: null }

export async function readEmojiAnim(resourcesDir: string, name: unknown): Promise<string | null> {
  if (typeof name !== 'string' || name.length > MAX_BASENAME || !BASENAME_RE.test(name)) return null
  return readFile(join(resourcesDir, 'emoji-anim', `${name}.json`), 'utf8').catch(() => null)
}

/** Copied, because a buffer that Node hands out can be a view of a larger one. */
const readAsset = async (path: string) => new Uint8Array(await readFile(path)).buffer

export async function readNoiseSuppressionAssets(resourcesDir: string): Promise<NoiseSuppressionAssets> {
  const assetDir = join(resourcesDir, 'deepfilter')
  const [wasm, model] = await Promise.all([
    readAsset(join(assetDir, 'df_bg.wasm')),
    readAsset(join(assetDir, 'DeepFilterNet3_onnx.tar.gz')),
  ])
  return { wasm, model }
}

const manifestUrl = (serverUrl: string) => `${httpBase(serverUrl)}/updates/android/latest.json`

export async function fetchMobileManifest(serverUrl: unknown, get: Fetch): Promise<HttpResult> {
  if (typeof serverUrl !== 'string' || !isAllowedServerUrl(serverUrl)) return NO_ANSWER
  try {
    return await withTimeLimit(MANIFEST_TIMEOUT_MS, async (signal) => {
      const headers = { 'cache-control': 'no-cache' }
      const response = await get(manifestUrl(serverUrl), { headers, credentials: 'omit', signal })
      const text = await answerText(response)
      return { status: response.status, body: response.ok ? (parseJson(text) ?? null) : null }
    })
  } catch {
    return NO_ANSWER
  }
}
