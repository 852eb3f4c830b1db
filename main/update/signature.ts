// Nothing from the feed is trusted until it has passed here.
import { createHash, createPublicKey, type KeyObject, verify } from 'node:crypto'
import { createReadStream, readFileSync } from 'node:fs'
import { isRecord } from '../../shared/json.ts'
import {
  canonicalUpdateMessage,
  type FileDigest,
  keyIdOf,
  type SignedUpdateFields,
  signedFieldsOf,
} from '../../shared/update-manifest.ts'

const RAW_KEY_RE = /^[A-Za-z0-9+/]{43}=$/
const SIGNATURE_RE = /^[A-Za-z0-9+/]{86}==$/

export type RefusalReason =
  'no-trusted-keys' | 'malformed' | 'unsigned' | 'bad-signature' | 'unknown-key' | 'unreadable' | 'hash-mismatch'

export type Refusal = { ok: false; reason: RefusalReason }
type UpdateVerdict = { ok: true; fields: SignedUpdateFields; keyId: string } | Refusal

export const refuse = (reason: RefusalReason): Refusal => ({ ok: false, reason })

function publicKeyObject(raw: Buffer): KeyObject | null {
  try {
    return createPublicKey({ format: 'jwk', key: { kty: 'OKP', crv: 'Ed25519', x: raw.toString('base64url') } })
  } catch {
    return null
  }
}

/** Each key goes by the id that follows from it, whatever the build's settings call it. */
export const usableKeys = (publicKeys: readonly string[]): { id: string; key: KeyObject }[] =>
  publicKeys.flatMap((text) => {
    const raw = Buffer.from(text, 'base64')
    const key = RAW_KEY_RE.test(text) && publicKeyObject(raw)
    return key ? [{ id: keyIdOf(raw), key }] : []
  })

function isSignedBy(key: KeyObject, fields: SignedUpdateFields, signature: string): boolean {
  try {
    return verify(null, Buffer.from(canonicalUpdateMessage(fields)), key, Buffer.from(signature, 'base64'))
  } catch {
    return false
  }
}

export function verifyUpdateInfo(manifest: unknown, trustedKeys: readonly string[]): UpdateVerdict {
  const keys = usableKeys(trustedKeys)
  if (keys.length === 0) return refuse('no-trusted-keys')
  const fields = signedFieldsOf(manifest)
  if (!fields || !isRecord(manifest)) return refuse('malformed')
  const signature = manifest.palvorinSignature ?? ''
  if (signature === '') return refuse('unsigned')
  if (typeof signature !== 'string' || !SIGNATURE_RE.test(signature)) return refuse('bad-signature')
  const signer = keys.find(({ id }) => id === manifest.palvorinSignatureKeyId)
  if (!signer) return refuse('unknown-key')
  return isSignedBy(signer.key, fields, signature) ? { ok: true, fields, keyId: signer.id } : refuse('bad-signature')
}

async function digestFile(path: string): Promise<FileDigest> {
  const hash = createHash('sha512')
  let size = 0
  for await (const chunk of createReadStream(path)) {
    hash.update(chunk)
    size += chunk.length
  }
  return { sha512: hash.digest('base64'), size }
}

function digestFileSync(path: string): FileDigest {
  const bytes = readFileSync(path)
  return { sha512: createHash('sha512').update(bytes).digest('base64'), size: bytes.length }
}

export const isSameDigest = (a: FileDigest, b: FileDigest): boolean => a.sha512 === b.sha512 && a.size === b.size

/** Null when the file is the signed one. */
export async function refusalOfFile(path: string, signed: FileDigest): Promise<Refusal | null> {
  try {
    return isSameDigest(await digestFile(path), signed) ? null : refuse('hash-mismatch')
  } catch {
    return refuse('unreadable')
  }
}

export async function verifyDownloadedUpdate(
  manifest: unknown,
  downloadedFile: string,
  trustedKeys: readonly string[],
): Promise<UpdateVerdict> {
  const verdict = verifyUpdateInfo(manifest, trustedKeys)
  if (!verdict.ok) return verdict
  return (await refusalOfFile(downloadedFile, verdict.fields)) ?? verdict
}

/** Synchronous, so that nothing comes between this last look and the installer's start. */
export function installerStillVerified(path: string, signed: FileDigest): boolean {
  try {
    return isSameDigest(digestFileSync(path), signed)
  } catch {
    return false
  }
}
