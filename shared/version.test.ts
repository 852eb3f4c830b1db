import { expect, test } from 'vitest'
import { cmpVersion } from './version.ts'

test('versions are ordered by their numbers, and a pre-release comes before its release', () => {
  const rising = '0.9.9 0.10.0 1.4.0-2 1.4.0-alpha 1.4.0-beta 1.4.0-beta.2 1.4.0-beta.11 1.4.0 1.4.1-beta 1.4.1 10.0.0'
  const versions = rising.split(' ')
  for (const [i, a] of versions.entries()) {
    for (const [j, b] of versions.entries()) expect(Math.sign(cmpVersion(a, b)), `${a} ${b}`).toBe(Math.sign(i - j))
  }
})

test.each([
  ['1.4', '1.4.0'],
  ['1.x.0', '1.0.0'],
  ['', '0.0.0'],
])('%j counts as %j', (a, b) => {
  expect(cmpVersion(a, b)).toBe(0)
})
