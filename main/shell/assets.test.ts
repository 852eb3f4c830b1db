import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { testFolder } from '../test-folder.ts'
import { fetchMobileManifest, readEmojiAnim, readNoiseSuppressionAssets } from './assets.ts'

function resourcesWith(...files: string[]) {
  const dir = testFolder()
  for (const file of files) {
    mkdirSync(dirname(join(dir, file)), { recursive: true })
    writeFileSync(join(dir, file), '{}')
  }
  return dir
}

test('an emoji animation is read only under a name of code points', async () => {
  const refused = ['1F600', '../1f600', '1f600.a', '1f--60', 'a'.repeat(65)]
  const dir = resourcesWith(...['1f44d-1f3fb', ...refused].map((name) => `emoji-anim/${name}.json`))
  expect(await readEmojiAnim(dir, '1f44d-1f3fb')).toBe('{}')
  for (const name of [...refused, 'abc', ['1f44d-1f3fb']]) expect(await readEmojiAnim(dir, name)).toBeNull()
})

test('the noise-suppression files come whole or not at all', async () => {
  const [wasm, model] = ['deepfilter/df_bg.wasm', 'deepfilter/DeepFilterNet3_onnx.tar.gz']
  const assets = await readNoiseSuppressionAssets(resourcesWith(wasm, model))
  expect([assets.wasm.byteLength, assets.model.byteLength]).toEqual([2, 2])
  await expect(readNoiseSuppressionAssets(resourcesWith(wasm))).rejects.toThrow('ENOENT')
})

test.each([
  ['a manifest with a byte order mark', async () => new Response('\ufeff{"v":2}'), { status: 200, body: { v: 2 } }],
  ['no JSON', async () => new Response('<html>'), { status: 200, body: null }],
  ['a refusal', async () => new Response('{}', { status: 404 }), { status: 404, body: null }],
  ['nothing', () => Promise.reject(new Error('offline')), { status: 0, body: null }],
])('the phone app’s server answers %s', async (_name, respond, result) => {
  const get = vi.fn<typeof fetch>(respond)
  expect(await fetchMobileManifest('wss://chat.example/', get)).toEqual(result)
  expect(get.mock.calls[0]?.[0]).toBe('https://chat.example/updates/android/latest.json')
})

test('a public server without TLS is not asked', async () => {
  const get = vi.fn<typeof fetch>()
  expect(await fetchMobileManifest('ws://chat.example', get)).toEqual({ status: 0, body: null })
  expect(get).not.toHaveBeenCalled()
})
