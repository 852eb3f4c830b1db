/*
 * Checks how a server address is reduced to its web origin and its display host, and which
 * addresses count as official or as local.
 */
import { expect, test } from 'vitest'
import { hostOf, httpOriginOf, isLocalOrPrivateHost, isOfficialServer, PRODUCTION_SERVER_URL } from './server.ts'

test.each([
  ['wss://chat.example/', 'https://chat.example'],
  [' WS://Chat.Example:8080/path ', 'http://chat.example:8080'],
  ['wss://chat.example:443', 'https://chat.example'],
  ['ftp://chat.example', ''],
  ['chat.example', ''],
])('the web origin of %j is %j', (address, origin) => {
  expect(httpOriginOf(address)).toBe(origin)
})

test('an official server is known by its origin, not by how its address begins', () => {
  expect(isOfficialServer(` ${PRODUCTION_SERVER_URL.toUpperCase()}/any `)).toBe(true)
  // These suffixes give another port, a longer host name, and a user part before a different host.
  // A comparison by prefix would accept all three.
  for (const suffix of [':444', '.evil.example', '@evil.example']) {
    expect(isOfficialServer(PRODUCTION_SERVER_URL + suffix)).toBe(false)
  }
  expect(isOfficialServer(PRODUCTION_SERVER_URL.replace('wss:', 'ws:'))).toBe(false)
})

test('an address is shown by its host, or whole when it has none', () => {
  expect(hostOf('wss://chat.example:8443/a')).toBe('chat.example:8443')
  expect(hostOf('not an address')).toBe('not an address')
})

test('only loopback and private hosts count as local', () => {
  const local = ['localhost', '127.0.0.1', '[::1]', '10.0.0.1', '192.168.1.9', '172.16.0.1', '172.31.9.9']
  const others = ['127.0.0.2', '172.15.0.1', '172.32.0.1', '169.254.1.1', '10.0.0.1.evil.example', 'localhost.example']
  expect([...local, ...others].filter(isLocalOrPrivateHost)).toEqual(local)
})
