/*
 * Signs a small release with throwaway keys and checks which manifests and downloads are accepted.
 * The manifest cases start from one good release and spoil a single thing, so the reason returned
 * belongs to that change. The last cases keep the manifest good and vary the file on disk.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { canonicalUpdateMessage } from '../../shared/update-manifest.ts'
import { newUpdateKey, signRelease } from '../../shared/update-signing.ts'
import { testFolder } from '../test-folder.ts'
import { verifyDownloadedUpdate, verifyUpdateInfo } from './signature.ts'

const [primary, recovery, stranger] = [newUpdateKey(), newUpdateKey(), newUpdateKey()]
/**
 * The unusable entry stands first, so the tests also show that it is passed over and the keys
 * after it still count.
 */
const trusted = ['not a key', primary.publicKey, recovery.publicKey]
const release = { version: '1.4.0-beta.2', file: 'Setup 1.4.0.EXE', installer: Buffer.from('installer') }
const good = signRelease(release, primary.secretKey)
const foreign = signRelease(release, stranger.secretKey)
const [entry] = good.files
const withEntry = (changes: object) => ({ files: [{ ...entry, ...changes }] })

test('the signed text never changes: every installed client depends on it', () => {
  // 64 bytes of SHA-512 make 86 base64 characters and two of padding.
  const sha512 = `${'A'.repeat(86)}==`
  expect(canonicalUpdateMessage({ version: '1.4.0', file: 'a.exe', sha512, size: 9 })).toBe(
    `palvorin-desktop-update-v1\nversion=1.4.0\nfile=a.exe\nsha512=${sha512}\nsize=9\n`,
  )
})

test.each([primary, recovery])('each trusted key is taken, whatever else the manifest says', ({ id, secretKey }) => {
  // The added `path` isn't part of the signed text and must not decide the file name, which comes
  // from the entry in `files`.
  const manifest = { ...signRelease(release, secretKey), path: 'evil.exe' }
  expect(verifyUpdateInfo(manifest, trusted)).toMatchObject({ ok: true, keyId: id, fields: { file: release.file } })
})

// Well-formed changes fail on the signature, others before it is reached. Replacing only the
// signature keeps our key id and gives `bad-signature`, while spreading all of `foreign` brings
// its own id and gives `unknown-key`. The signature of another shape is also 88 characters long
// but decodes to 65 bytes, and 197 letters plus `.exe` make the name of 201.
test.each<[string, string, object]>([
  ['another version', 'bad-signature', { version: '9.0.0' }],
  ['another file', 'bad-signature', withEntry({ url: 'other.exe' })],
  ['another digest', 'bad-signature', withEntry({ sha512: `${'A'.repeat(86)}==` })],
  ['another size', 'bad-signature', withEntry({ size: 10 })],
  ["a stranger's signature under our id", 'bad-signature', { palvorinSignature: foreign.palvorinSignature }],
  ['a signature of another shape', 'bad-signature', { palvorinSignature: `${'A'.repeat(87)}=` }],
  ["a stranger's key", 'unknown-key', foreign],
  ['an empty signature', 'unsigned', { palvorinSignature: '' }],
  ['no signature', 'unsigned', { palvorinSignature: null }],
  ['two installers', 'malformed', { files: [entry, entry] }],
  ['a short version', 'malformed', { version: '1.4' }],
  ['a folder in the name', 'malformed', withEntry({ url: '..\\Setup.exe' })],
  ['a line break in the name', 'malformed', withEntry({ url: 'a\nsize=1.exe' })],
  ['another kind of file', 'malformed', withEntry({ url: 'Setup.msi' })],
  ['a name of 201 characters', 'malformed', withEntry({ url: `${'a'.repeat(197)}.exe` })],
  ['a size as text', 'malformed', withEntry({ size: '9' })],
  ['a size of nothing', 'malformed', withEntry({ size: 0 })],
  ['an unpadded digest', 'malformed', withEntry({ sha512: entry.sha512.slice(0, -2) })],
])('%s is refused as %s', (_name, reason, changes) => {
  expect(verifyUpdateInfo({ ...good, ...changes }, trusted)).toEqual({ ok: false, reason })
})

// A list with nothing usable in it counts the same as an empty one.
test.each([[[]], [['not a key']]])('a build whose keys are %j trusts nothing', (keys) => {
  expect(verifyUpdateInfo(good, keys)).toEqual({ ok: false, reason: 'no-trusted-keys' })
})

// `installeR` has the right size and fails on the digest alone, while `installer!` is one byte too
// long. With null no file is written, so there is nothing to read.
test.each([
  ['installer', { ok: true }],
  ['installeR', { reason: 'hash-mismatch' }],
  ['installer!', { reason: 'hash-mismatch' }],
  [null, { reason: 'unreadable' }],
])('a download that holds %j', async (content, verdict) => {
  const file = join(testFolder(), 'download')
  if (content) writeFileSync(file, content)
  expect(await verifyDownloadedUpdate(good, file, trusted)).toMatchObject(verdict)
})
