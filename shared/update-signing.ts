// The publisher's half of an update's signature. The client never imports this.
import { ed25519 } from '@noble/curves/ed25519.js'
import { sha512 } from '@noble/hashes/sha2.js'
import { utf8ToBytes } from '@noble/hashes/utils.js'
import { canonicalUpdateMessage, keyIdOf, type SignedManifest } from './update-manifest.ts'

const toBase64 = (bytes: Uint8Array) => btoa(String.fromCharCode(...bytes))
const fromBase64 = (text: string) => Uint8Array.from(atob(text), (char) => char.charCodeAt(0))

/** Ed25519; each half is its 32 raw bytes in padded base64. */
interface UpdateKey {
  id: string
  publicKey: string
  secretKey: string
}

export function newUpdateKey(): UpdateKey {
  const { publicKey, secretKey } = ed25519.keygen()
  return { id: keyIdOf(publicKey), publicKey: toBase64(publicKey), secretKey: toBase64(secretKey) }
}

interface Release {
  version: string
  file: string
  installer: Uint8Array
}

/** Throws for a release that no client would take, and for a text that is no key. */
export function signRelease({ version, file, installer }: Release, secretKey: string): SignedManifest {
  const secret = fromBase64(secretKey)
  const digest = { sha512: toBase64(sha512(installer)), size: installer.length }
  const message = utf8ToBytes(canonicalUpdateMessage({ version, file, ...digest }))
  return {
    version,
    files: [{ url: file, ...digest }],
    palvorinSignature: toBase64(ed25519.sign(message, secret)),
    palvorinSignatureKeyId: keyIdOf(ed25519.getPublicKey(secret)),
  }
}
