/*
 * Tests the recovery code, its QR form and the sealed blob, from typing mistakes to blobs forged
 * by the server. The blob tests share one fixture: an account with one linked reset, whose blob is
 * anchored at the first AIK and carries the secret of the second. The forged cases each change a
 * few of its fields and expect the one fault that should stop them. No test may alter the shared
 * blob or its keys.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { linkedReset, makeHk, makeIdentity, startChain } from '../testing.ts'
import vectors from '../vectors.json' with { type: 'json' }
import { openRecoveryBlob, type RecoveryBlob, sealRecoveryBlob } from './blob.ts'
import {
  buildRecoveryQr,
  encodeRecoveryCode,
  formatRecoveryCode,
  generateRecoveryKey,
  parseRecoveryCode,
  parseRecoveryQr,
} from './code.ts'
import { deriveRecoveryKeys, recoveryAnchor, zeroRecovery } from './keys.ts'

test('a code is read back however it is typed', () => {
  fc.assert(
    fc.property(fc.uint8Array({ minLength: 16, maxLength: 16 }), (rk) => {
      const shown = formatRecoveryCode(encodeRecoveryCode(rk))
      expect(shown).toMatch(/^(\w{4}-){6}\w{4}$/)
      const typed = ` ${shown.toLowerCase().replace('1', 'l').replace('1', 'I').replaceAll('0', 'o')}\n`
      expect(parseRecoveryCode(typed)).toEqual({ ok: true, rk })
    }),
  )
})

const code = vectors.recoveryCode

// U is no Crockford character. The length rows have 27 and 29 characters. Of the checksum rows,
// the first alters the last character, which holds only check bits, and the second the first
// character, which holds only key bits.
test.each([
  ['chars', 'SHORTU'],
  ['chars', undefined],
  ['length', code.slice(1)],
  ['length', `${code}0`],
  ['checksum', `${code.slice(0, -1)}${code.endsWith('0') ? '1' : '0'}`],
  ['checksum', `Z${code.slice(1)}`],
])('a mistyped code: %s', (reason, typed) => {
  expect(parseRecoveryCode(typed)).toEqual({ ok: false, reason })
})

test('a recovery QR counts only for its account, and only as it was made', () => {
  const rk = generateRecoveryKey()
  const qr = buildRecoveryQr('ada', rk)
  expect(parseRecoveryQr(qr, 'ada')).toEqual(rk)
  // In turn: another account, a version as text, another type, a fifth field, and a code that
  // isn't a string. After these come JSON that is no record and text that is no JSON.
  const others = [{ u: 'ben' }, { v: '1' }, { t: 'x' }, { more: 1 }, { k: 7 }]
  for (const text of [...others.map((change) => JSON.stringify({ ...JSON.parse(qr), ...change })), 'null', '{']) {
    expect(parseRecoveryQr(text, 'ada')).toBeNull()
  }
})

const first = startChain('ada', { version: 2 })
const second = linkedReset(first)
const keys = deriveRecoveryKeys(generateRecoveryKey(), 'ada')
const forger = makeIdentity('ada')
/**
 * Internally consistent: the anchor names the first AIK, the link leads from it to the second, and
 * `aikSk` is the second's secret. Each row further down breaks one of these ties.
 */
const blob: RecoveryBlob = {
  userId: 'ada',
  recPub: keys.recPub,
  anchorAikPub: first.aikPub,
  anchor: recoveryAnchor(keys.anchorKey, 'ada', first.aikPub, keys.recPub),
  links: [second.link],
  aikSk: second.aikSk,
  hkSk: makeHk().sk,
  epoch: 1,
  rosterHash: second.head.hash,
}

test('a blob opens across a reset, with its own key only', () => {
  const sealed = sealRecoveryBlob(blob)
  expect(openRecoveryBlob(sealed, 'ada', keys)).toEqual({ ok: true, contents: blob })
  const other = deriveRecoveryKeys(generateRecoveryKey(), 'ada')
  expect(openRecoveryBlob(sealed, 'ada', other)).toEqual({ ok: false, reason: 'no-open' })
  // 212 base64url characters are 159 whole bytes, so the text is still well formed and it is the
  // length that fails.
  expect(openRecoveryBlob(sealed.slice(0, 212), 'ada', keys)).toEqual({ ok: false, reason: 'shape' })
  zeroRecovery(other)
  expect([...other.recSk, ...other.anchorKey, ...other.recAuthSk].some(Boolean)).toBe(false)
})

// Sealing needs only `recPub`, so each forged blob but the last opens and must fail on its
// contents. A forger's AIK doesn't match the anchor; a link with a swapped target, or one that
// starts at the second AIK, can't be walked from the first; and a foreign secret doesn't fit the
// last AIK. The last row is bound to another account and doesn't open at all.
test.each<[string, Partial<RecoveryBlob>]>([
  ['anchor', { anchorAikPub: forger.aikPub, aikSk: forger.aikSk, links: [] }],
  ['links', { links: [{ ...second.link, toAikPub: forger.aikPub }], aikSk: forger.aikSk }],
  ['links', { links: [linkedReset(second).link] }],
  ['aik', { aikSk: forger.aikSk }],
  ['no-open', { userId: 'ben' }],
])('a blob that the server sealed itself fails: %s', (reason, change) => {
  expect(openRecoveryBlob(sealRecoveryBlob({ ...blob, ...change }), 'ada', keys)).toEqual({ ok: false, reason })
})
