import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { testFolder } from '../test-folder.ts'
import { PAGE_ORIGIN, PAGE_SCHEME, servePageFile } from './page-files.ts'

test.each([
  [`${PAGE_ORIGIN}/assets/a-B_1.js?v=1`, 'own'],
  [`${PAGE_ORIGIN}/assets/missing.js`, 404],
  [`${PAGE_ORIGIN}/assets`, 404],
  [`${PAGE_ORIGIN}/../private.js`, 404],
  [`${PAGE_ORIGIN}/%2e%2e/private.js`, 404],
  [`${PAGE_ORIGIN}/..%2fprivate.js`, 404],
  [`${PAGE_ORIGIN}/assets\\..\\..\\private.js`, 404],
  [`${PAGE_ORIGIN}/%`, 404],
  [`${PAGE_SCHEME}://other/assets/a-B_1.js`, 404],
])('a request for %s gets %s', async (address, expected) => {
  const root = testFolder()
  mkdirSync(join(root, 'page', 'assets'), { recursive: true })
  writeFileSync(join(root, 'page', 'assets', 'a-B_1.js'), 'own')
  writeFileSync(join(root, 'private.js'), 'private')
  const response = await servePageFile(join(root, 'page'), address)
  expect(response.ok ? await response.text() : response.status).toBe(expected)
})
