// A client's disk, as someone who gets hold of it would read it.
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { unseal } from '../../runtime/system/sealing.ts'
import type { Client } from './client.ts'

export const hasStateFile = ({ userData }: Client, name: string) => existsSync(join(userData, name))

/** Opens a sealed state file with the key of the played secret store. Fails unless the file is whole. */
export function readSealed<Content>({ userData }: Client, name: string): Content {
  const { data } = JSON.parse(readFileSync(join(userData, name), 'utf8'))
  const key = readFileSync(join(userData, 'stand-in/secret-store.key'))
  return JSON.parse(unseal(key, Buffer.from(data, 'base64')))
}

export const storedToken = (client: Client) => readSealed<{ token: string }>(client, 'session.json').token

export const logOf = ({ userData }: Client) => readFileSync(join(userData, 'logs/palvorin.log'), 'utf8')

/** Base64 spells the same bytes in three ways, by where they begin; the characters at both ends depend on neighbours. */
const base64Spellings = (bytes: Buffer) =>
  [0, 1, 2].flatMap((skipped) => {
    const whole = bytes.subarray(skipped, bytes.length - ((bytes.length - skipped) % 3))
    return [whole.toString('base64'), whole.toString('base64url')]
  })

function spellings(secret: string | Buffer): Buffer[] {
  const plain = typeof secret === 'string' ? [Buffer.from(secret), Buffer.from(secret, 'utf16le')] : [secret]
  const encoded = plain.flatMap((bytes) => [...base64Spellings(bytes), bytes.toString('hex')])
  return [...plain, ...encoded.flatMap((text) => [Buffer.from(text), Buffer.from(text, 'utf16le')])]
}

export type Secrets = Record<string, string | Buffer>

/** "<name> in <file>" for each secret that can be read anywhere in the client's home, or in what it printed. */
export function findLeaks(
  { home, program }: { home: string; program: { output(): string } },
  secrets: Secrets,
): string[] {
  const files = readdirSync(home, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => join(parentPath, name))
  const places = [
    ...files.map((file) => ({ place: relative(home, file), content: readFileSync(file) })),
    { place: 'the console', content: Buffer.from(program.output()) },
  ]
  return Object.entries(secrets).flatMap(([name, secret]) => {
    const needles = spellings(secret)
    const leaking = places.filter(({ content }) => needles.some((needle) => content.includes(needle)))
    return leaking.map(({ place }) => `${name} in ${place}`)
  })
}
