import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { FileMatcher } from 'app-builder-lib/out/fileMatcher.js'
import { validateConfiguration } from 'app-builder-lib/out/util/config/config.js'
import { DebugLogger } from 'builder-util'
import { expect, test } from 'vitest'
import { parse } from 'yaml'
import { testFolder } from '../main/test-folder.ts'
import { verifyDownloadedUpdate } from '../main/update/signature.ts'
import { BUILD_SETTINGS } from '../shared/build-settings.ts'
import { LINK_SCHEME } from '../shared/product.ts'
import { newUpdateKey } from '../shared/update-signing.ts'
import { builderConfig, installerName } from './config.ts'
import { PRODUCT_NAME, UNINSTALLER } from './layout.ts'
import { releaseProblems, signManifest } from './release.ts'

const config = builderConfig('1.4.0', 'https://chat.palvorin.net/updates/')
const key = newUpdateKey()
const updateKeys = { [key.id]: key.publicKey }
const inRepository = (path: string) => join(import.meta.dirname, '..', path)

test("the configuration fits the builder's own schema, which a misspelt option doesn't", async () => {
  await validateConfiguration(config, new DebugLogger(false))
  const misspelt = { ...config, nsis: { ...config.nsis, perMachin: false } }
  await expect(validateConfiguration(misspelt, new DebugLogger(false))).rejects.toThrow('configuration.nsis')
})

test('the program is packed, and neither its sources, its keys nor the development equipment', () => {
  const patterns = [config.files].flat().filter((pattern) => typeof pattern === 'string')
  const filter = new FileMatcher(inRepository(''), '', (pattern) => pattern, patterns).createFilter()
  const isPacked = (path: string) => Reflect.apply(filter, null, [inRepository(path), { isDirectory: () => false }])
  const { main } = JSON.parse(readFileSync(inRepository('package.json'), 'utf8'))
  const program = [
    main,
    'package.json',
    'out/native/inputcap.cjs',
    'out/preload/preload.cjs',
    'out/page/index.html',
    'out/page/assets/a.js',
    'out/page/twemoji/a9.png',
  ]
  const others = ['out/service/service.mjs', 'out/runtime/runtime.cjs', '.local/update-key.json', 'main/index.ts']
  expect([...program, ...others, 'out/main/.stamp'].filter(isPacked)).toEqual(program)
})

test('the installer ships the koffi that the modules are written against', () => {
  const locked = (file: string) => JSON.parse(readFileSync(inRepository(file), 'utf8')).packages
  const { version } = locked('package-lock.json')['node_modules/koffi']
  const shipped = locked('packaging/windows/package-lock.json')
  for (const to of ['node_modules/koffi', 'node_modules/@koromix/koffi-win32-x64']) {
    expect(config.extraResources).toContainEqual({ from: `packaging/windows/${to}`, to })
    expect(shipped[to].version).toBe(version)
  }
})

test('what the installer is made of is there, under the names that the program looks for', () => {
  expect(existsSync(inRepository(String(config.win?.icon)))).toBe(true)
  expect(readFileSync(inRepository(String(config.nsis?.include)), 'utf8')).toContain(`Classes\\${LINK_SCHEME}\\shell`)
  const template = readFileSync(inRepository('node_modules/app-builder-lib/templates/nsis/common.nsh'), 'utf8')
  expect(template.replaceAll(/\$\{PRODUCT_FILENAME\}/g, PRODUCT_NAME)).toContain(`UNINSTALL_FILENAME "${UNINSTALLER}"`)
})

test.each([
  [{}, undefined],
  [{ productionServerUrl: 'wss://gateway.palvorin.example' }, 'productionServerUrl is a placeholder'],
  [{ relayServerUrl: 'wss://127.0.0.1:7410' }, 'relayServerUrl is a placeholder'],
  [{ relayServerUrl: 'ws://relay.palvorin.net' }, 'must be a wss://'],
  [{ updateKeys: {} }, 'updateKeys is empty'],
  [{ updateKeys: { [key.id]: key.secretKey } }, 'not the id of its public key'],
])('settings for a release, case %#', (changes, problem) => {
  const servers = { productionServerUrl: 'wss://chat.palvorin.net', relayServerUrl: 'wss://relay.palvorin.net' }
  const problems = releaseProblems({ ...BUILD_SETTINGS, ...servers, updateKeys, ...changes })
  expect(problems).toEqual(problem ? [expect.stringContaining(problem)] : [])
})

test('a signed release passes the client’s check, and a key that the build lacks signs nothing', async () => {
  const dir = testFolder()
  const [installer, manifest] = [join(dir, installerName('1.4.0')), join(dir, 'latest.yml')]
  writeFileSync(installer, 'the installer')

  const sign = (secretKey: string) => signManifest({ dir, version: '1.4.0', secretKey, updateKeys })
  expect(() => sign(newUpdateKey().secretKey)).toThrow('unknown-key')
  expect(existsSync(manifest)).toBe(false)

  sign(key.secretKey)
  const verdict = await verifyDownloadedUpdate(parse(readFileSync(manifest, 'utf8')), installer, [key.publicKey])
  expect(verdict).toMatchObject({ ok: true, keyId: key.id })
})
