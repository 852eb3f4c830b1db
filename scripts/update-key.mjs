// A key for signing updates, in a file of its own.
import { createHash, generateKeyPairSync } from 'node:crypto'
import { existsSync, linkSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

function newKey() {
  const { x = '', d = '' } = generateKeyPairSync('ed25519').privateKey.export({ format: 'jwk' })
  const publicKey = Buffer.from(x, 'base64url')
  return {
    id: createHash('sha256').update(publicKey).digest('hex').slice(0, 16),
    publicKey: publicKey.toString('base64'),
    secretKey: Buffer.from(d, 'base64url').toString('base64'),
  }
}

/** A link can't replace a file, so commands that start at the same moment end up with the same key. */
function create(file) {
  const draft = `${file}.${process.pid}`
  mkdirSync(dirname(file), { recursive: true })
  writeFileSync(draft, JSON.stringify(newKey()), { mode: 0o600 })
  try {
    linkSync(draft, file)
  } catch (error) {
    if (!existsSync(file)) throw error
  } finally {
    rmSync(draft)
  }
}

/**
 * Made at first use.
 * @returns {{ id: string, publicKey: string, secretKey: string }}
 */
export function updateKeyIn(file) {
  if (!existsSync(file)) create(file)
  return JSON.parse(readFileSync(file, 'utf8'))
}
