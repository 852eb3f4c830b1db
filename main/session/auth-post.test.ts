/*
 * Sends requests with the real fetch to small local servers and checks what the caller gets back.
 * A post reports failure as a result and not as an exception, so a redirect, an endless body and
 * silence all have to give the same network result. Some tests also look at what the servers
 * received, because a refused address must stop a request before it leaves.
 */
import { expect, test } from 'vitest'
import { createAuthPost, createPostLogout, isAllowedServerUrl } from './auth-post.ts'
import { answer, neverAnswer, startServer } from './test-device.ts'

const authPost = createAuthPost(fetch)
const postLogout = createPostLogout(authPost)

const NETWORK = { status: 0, body: { error: 'network' } }

// In the row with an @, the local address is only the user name and the host is chat.example, so
// the plain connection is refused.
test.each([
  ['wss://chat.example', true],
  ['ws://192.168.1.5:8080', true],
  ['ws://[::1]:8080', true],
  ['ws://chat.example', false],
  ['ws://127.0.0.1@chat.example', false],
  ['https://localhost', false],
  ['nonsense', false],
])('%s allowed: %s', (address, allowed) => {
  expect(isAllowedServerUrl(address)).toBe(allowed)
})

test('plain text to a host that is not known to be local is refused before anything is sent', async () => {
  const server = await startServer()
  const sameServer = `ws://0.0.0.0:${server.port}`
  expect(await authPost(sameServer, '/x', {})).toEqual({ status: 0, body: { error: 'insecure-server-url' } })
  expect(await postLogout(sameServer, 'token')).toBe('refused')
  expect(server.requests).toEqual([])
})

test('an answer that names an expiry comes with the server’s time', async () => {
  const server = await startServer()
  // The date is five seconds after the epoch, hence 5000. By the server's clock the code has
  // 60,000 ms left, whatever the device's clock says.
  server.routes['/code'] = (response) =>
    response.writeHead(200, { date: 'Thu, 01 Jan 1970 00:00:05 GMT' }).end('{"expiresAt":65000}')
  expect(await authPost(server.url, '/code', {})).toEqual({ status: 200, body: { expiresAt: 65_000 }, servedAt: 5000 })
})

test('answers pass through, and a body that is not JSON reads as empty', async () => {
  const server = await startServer()
  server.routes['/refuse'] = answer(401, { error: 'invalid-credentials' })
  server.routes['/proxy'] = (response) => response.writeHead(502).end('<h1>Bad gateway</h1>')
  expect(await authPost(`${server.url}/`, '/refuse', {})).toEqual({
    status: 401,
    body: { error: 'invalid-credentials' },
  })
  expect(await authPost(server.url, '/proxy', {})).toEqual({ status: 502, body: {} })
})

test('a redirect never carries the password on', async () => {
  const [server, thief] = await Promise.all([startServer(), startServer()])
  // A 307 asks the client to repeat the same method and body at the new address, so following it
  // would deliver the password there.
  server.routes['/auth/login'] = (response) => response.writeHead(307, { location: `${thief.web}/auth/login` }).end()
  expect(await authPost(server.url, '/auth/login', { password: 'pw' })).toEqual(NETWORK)
  expect(thief.requests).toEqual([])
})

test('an answer without an end is given up before it fills the memory', async () => {
  const server = await startServer()
  server.routes['/flood'] = (response) => {
    // Each chunk of 1 MiB follows once the one before has been flushed, until the client gives up
    // and the response is destroyed.
    const flow = () => !response.destroyed && response.write('x'.repeat(2 ** 20), flow)
    flow()
  }
  expect(await authPost(server.url, '/flood', {})).toEqual(NETWORK)
})

test('a server that never answers, or never finishes, is a network failure', async () => {
  const server = await startServer()
  server.routes['/silent'] = neverAnswer
  // The headers do arrive here, so the time limit has to cover reading the body as well.
  server.routes['/endless'] = (response) => response.writeHead(200).write('{')
  expect(await authPost(server.url, '/silent', {}, 100)).toEqual(NETWORK)
  expect(await authPost(server.url, '/endless', {}, 100)).toEqual(NETWORK)
})
