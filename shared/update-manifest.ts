// A release as the feed describes it. Whoever signs one and the client that checks it must agree on every byte.
import { sha256 } from '@noble/hashes/sha2.js'
import { bytesToHex } from '@noble/hashes/utils.js'
import { isRecord } from './json.ts'

export const FEED_PATH = '/updates/'
export const MANIFEST_FILE = 'latest.yml'
/** Signed with the rest, so that a signature made for another purpose is never valid for an update. */
const UPDATE_SIGNATURE_DOMAIN = 'palvorin-desktop-update-v1'

const VERSION_RE = /^\d+\.\d+\.\d+(-[A-Za-z0-9.-]+)?$/
const SHA512_RE = /^[A-Za-z0-9+/]{86}==$/
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what a file name must not hold
const CONTROL_OR_SLASH_RE = /[\u0000-\u001f\u007f/\\]/
const MAX_FILE_NAME_LEN = 200

export interface FileDigest {
  /** Padded base64. */
  sha512: string
  size: number
}

export interface SignedUpdateFields extends FileDigest {
  version: string
  /** The installer's bare name, beside the manifest. */
  file: string
}

export interface SignedManifest {
  version: string
  files: [{ url: string } & FileDigest]
  palvorinSignature: string
  palvorinSignatureKeyId: string
}

export const isReleaseVersion = (value: unknown): value is string => typeof value === 'string' && VERSION_RE.test(value)

const isInstallerName = (value: unknown): value is string =>
  typeof value === 'string' &&
  value.length <= MAX_FILE_NAME_LEN &&
  !CONTROL_OR_SLASH_RE.test(value) &&
  value.toLowerCase().endsWith('.exe')

function wellFormed(fields: Record<keyof SignedUpdateFields, unknown>): fields is SignedUpdateFields {
  const { version, file, sha512, size } = fields
  const isDigest = typeof sha512 === 'string' && SHA512_RE.test(sha512)
  const isSize = typeof size === 'number' && Number.isSafeInteger(size) && size > 0
  return isReleaseVersion(version) && isInstallerName(file) && isDigest && isSize
}

/** Null unless the manifest names exactly one installer, and all that is signed is well-formed. */
export function signedFieldsOf(manifest: unknown): SignedUpdateFields | null {
  if (!isRecord(manifest) || !Array.isArray(manifest.files) || manifest.files.length !== 1) return null
  const [entry]: unknown[] = manifest.files
  if (!isRecord(entry)) return null
  const fields = { version: manifest.version, file: entry.url, sha512: entry.sha512, size: entry.size }
  return wellFormed(fields) ? fields : null
}

export function canonicalUpdateMessage(fields: SignedUpdateFields): string {
  if (!wellFormed(fields)) throw new Error('update fields are malformed')
  const { version, file, sha512, size } = fields
  return `${UPDATE_SIGNATURE_DOMAIN}\nversion=${version}\nfile=${file}\nsha512=${sha512}\nsize=${size}\n`
}

export const keyIdOf = (publicKey: Uint8Array): string => bytesToHex(sha256(publicKey)).slice(0, 16)
