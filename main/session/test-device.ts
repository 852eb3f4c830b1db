// Shared by the tests of this folder: a real folder, a keychain that can misbehave, and a real server.

import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { cpSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { createServer, type ServerResponse } from 'node:http'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { onTestFinished, vi } from 'vitest'
import { isRecord, parseJson } from '../../shared/json.ts'
import { manualClock } from '../../shared/manual-clock.ts'
import { Auth } from './auth.ts'
import { createAuthPost } from './auth-post.ts'
import { type PlatformStorage, platformSecretStore } from './secret-store.ts'
import { createSession } from './session.ts'

/**
 * One key for the whole module, so a device started from another's folder can open its files even
 * with a new keychain object.
 */
const KEY = randomBytes(32)

/**
 * The mode is looked up on each call, so a test can change it while a device runs. Three modes
 * make the store unavailable at different checks: "missing" at the first, "fixed-password" by the
 * backend's name, and "refused" only by the prefix of the probe. "broken" fails the probe itself,
 * which counts as unavailable too.
 */
export function fakeKeychain() {
  const keychain = {
    mode: 'works' as 'works' | 'missing' | 'fixed-password' | 'refused' | 'locked' | 'broken',
    isAsyncEncryptionAvailable: async (): Promise<boolean> => keychain.mode !== 'missing',
    getSelectedStorageBackend: (): 'basic_text' | 'kwallet6' =>
      keychain.mode === 'fixed-password' ? 'basic_text' : 'kwallet6',
    async encryptStringAsync(plain: string): Promise<Buffer> {
      if (keychain.mode === 'broken') throw new Error('no answer')
      if (keychain.mode === 'refused') return Buffer.from(`v10${plain}`)
      const nonce = randomBytes(12)
      const cipher = createCipheriv('aes-256-gcm', KEY, nonce)
      const sealed = Buffer.concat([cipher.update(plain), cipher.final()])
      // Layout: 12 bytes of nonce, 16 of tag, then the ciphertext. Decryption cuts at 12 and 28 to
      // match.
      return Buffer.concat([nonce, cipher.getAuthTag(), sealed])
    },
    async decryptStringAsync(bytes: Buffer) {
      if (keychain.mode === 'broken') throw new Error('no answer')
      // Checked before the other modes, so what was written under "refused" stays readable after
      // the mode changes, except to "broken".
      if (bytes.toString().startsWith('v10')) return { result: bytes.toString().slice(3), shouldReEncrypt: false }
      if (keychain.mode === 'refused') throw new Error('Error while decrypting the ciphertext')
      const cipher = createDecipheriv('aes-256-gcm', KEY, bytes.subarray(0, 12)).setAuthTag(bytes.subarray(12, 28))
      // `final` throws when the tag doesn't match. In mode "works" the probe then succeeds and the
      // second try fails the same way, so altered bytes end up as null, proven bad.
      const result = Buffer.concat([cipher.update(bytes.subarray(28)), cipher.final()]).toString()
      // A locked keyring can still serve new texts with a lesser key.
      if (keychain.mode === 'locked' && result !== 'probe') throw new Error('decryption is temporarily unavailable')
      return { result, shouldReEncrypt: false }
    },
  }
  return keychain satisfies PlatformStorage
}

/** One run of the main process. With a folder, it starts from a copy of that: as after a kill at this instant. */
export function startDevice(from?: string, keychain = fakeKeychain()) {
  const folder = mkdtempSync(join(tmpdir(), 'palvorin-login-'))
  if (from) cpSync(from, folder, { recursive: true })
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const clock = manualClock()
  const authPost = createAuthPost(fetch)
  // Linux whatever the tests run on, because the store looks for the fixed password on no other
  // platform.
  const session = createSession(folder, platformSecretStore(keychain, 'linux'), authPost, clock)
  const host = {
    clock,
    authPost,
    vault: { boundTo: vi.fn((): string | null => null), unbind: vi.fn(), noteSignUp: vi.fn() },
    onSignOut: vi.fn(),
    openExternal: vi.fn(async (_url: string) => {}),
  }
  const auth = new Auth(session, host)
  onTestFinished(async () => {
    // Writes still under way need the folder, so they finish before it is deleted, and their
    // warnings stay muted until the end.
    await session.settled()
    rmSync(folder, { recursive: true, force: true })
    warn.mockRestore()
  })

  return {
    ...session,
    auth,
    host,
    keychain,
    folder,
    warn,
    path: (name: string) => join(folder, name),
    // Sorted, so that a test can compare with a fixed list.
    files: () => readdirSync(folder).sort(),
    signIn: (serverUrl: string, who: string, remember = true) =>
      auth.login(serverUrl, { email: `${who}@example.org`, password: 'pw' }, remember),
  }
}

/**
 * Padded with dots to 40 characters: "ann" gives 12 characters of text and 28 dots.
 */
export const tokenOf = (who: string) => `token-of-${who}`.padEnd(40, '.')

type Route = (response: ServerResponse, body: Record<string, unknown>) => void

export const answer =
  (status: number, body: unknown = {}): Route =>
  (response) =>
    response.writeHead(status).end(JSON.stringify(body))

/**
 * Closes the socket without a response, so the client's fetch rejects instead of getting a status.
 */
export const dropLink: Route = (response) => response.destroy()

/**
 * The request stays open until the client gives up or the server is torn down.
 */
export const neverAnswer: Route = () => {}

/** Signs anybody in under the first half of their address, and answers 200 to whatever has no route. */
export async function startServer() {
  const requests: { path: string; body: Record<string, unknown> }[] = []
  const routes: Record<string, Route> = {
    '/auth/login': (response, body) => {
      const id = String(body.email).replace(/@.*/, '')
      answer(200, { token: tokenOf(id), self: { id } })(response, body)
    },
  }
  const server = createServer(async (request, response) => {
    const parsed = parseJson(await text(request))
    const [path, body] = [request.url ?? '', isRecord(parsed) ? parsed : {}]
    // Noted before the route runs, so requests that are dropped or never answered are listed too.
    requests.push({ path, body })
    // Looked up per request, so a test can add or replace a route while the server runs.
    const route = routes[path] ?? answer(200)
    route(response, body)
  })
  // Port 0 lets the system pick a free one, which `address` can tell only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  onTestFinished(() => {
    server.close()
    // `close` alone would go on waiting for connections that a route left unanswered.
    server.closeAllConnections()
  })
  const address = server.address()
  const port = typeof address === 'object' ? address?.port : undefined
  // Tokens in order of arrival, with repeats, whatever the server answered; a test can thus see a
  // sign-out posted twice.
  const signedOut = () => requests.filter(({ path }) => path === '/auth/logout').map(({ body }) => body.token)
  return { url: `ws://127.0.0.1:${port}`, web: `http://127.0.0.1:${port}`, port, routes, requests, signedOut }
}
