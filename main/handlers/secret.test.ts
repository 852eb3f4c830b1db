/*
 * Runs the real `secret` handlers without Electron: the mocked `handle` keeps each handler in a
 * map by its channel, and `call` runs it from there as the page would. The login, the file store
 * and the dialog for changed keys are played by `host`, which all tests share. Each test starts
 * with 'ada' bound to session 's1', but `host.stored` is never emptied, so what one test writes is
 * still there for the next.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { CH } from '../../bridge/channels.ts'
import { SECRET_CT_V2_B64_MAX } from '../../shared/secret/limits.ts'
import { PRODUCTION_SERVER_URL } from '../../shared/server.ts'
import { Binding } from '../secret/binding.ts'
import { unbindSecretVault } from '../secret/index.ts'
import { NONCE, PlayedDirectory } from '../secret/vault/test-vault.ts'
import type { MainLogin } from '../session/index.ts'
import { registerSecretVaultHandlers } from './secret.ts'
import { anyOrMine } from './secret-rules.ts'

/**
 * `vi.mock` factories are lifted above the imports, so what they use has to be hoisted as well; a
 * plain const would not be set yet when they run.
 */
const host = vi.hoisted(() => ({
  handlers: new Map<string, (...args: unknown[]) => unknown>(),
  login: { kind: 'account', userId: 'ada', service: 'official' } satisfies MainLogin,
  stored: new Map<string, string>(),
  confirmKeysChanged: vi.fn(async () => true),
}))

vi.mock('electron', () => ({ app: { getPath: () => '' }, safeStorage: {}, nativeImage: { createFromDataURL() {} } }))
// Bound to the map because `set` needs its `this`. Registering a channel twice would quietly keep
// the later handler.
vi.mock('../ipc.ts', () => ({ handle: host.handlers.set.bind(host.handlers) }))
vi.mock('../session/index.ts', () => ({ mainLogin: async () => host.login }))
vi.mock('../secret/questions/index.ts', () => ({
  confirm: async () => true,
  confirmKeysChanged: host.confirmKeysChanged,
  cancelQuestions() {},
}))
vi.mock('../secret/store/file-store.ts', () => ({
  createFileStore: () => ({
    get: async (key: string) => host.stored.get(key) ?? null,
    keys: async () => [...host.stored.keys()],
    write: async (changes: [string, string][]) => changes.map(([key, value]) => host.stored.set(key, value)),
  }),
}))

/**
 * Being async, this turns a handler's direct throw into a rejection that `failureOf` can read. A
 * channel without a handler gives undefined, not a failure.
 */
const call = async (channel: string, ...args: unknown[]) => host.handlers.get(channel)?.(...args)
/**
 * Gives null for a call that succeeds, so one `toBe` can check both the failure and its message.
 */
const failureOf = (called: Promise<unknown>) =>
  called.then(
    () => null,
    (error: Error) => error.message,
  )

beforeAll(registerSecretVaultHandlers)
// The order counts: a test may leave another service bound, and a bind at 'official' would then
// fail as 'bound to another login'.
beforeEach(async () => {
  unbindSecretVault()
  host.login.service = 'official'
  await call(CH.secret.bind, 'ada', 's1')
})

test('the page speaks only for the login and session that are bound', async () => {
  expect(await failureOf(call(CH.secret.bind, 'bo', 's1'))).toBe('bound to another login')
  expect(await failureOf(call(CH.secret.state, 'bo'))).toBe('not this login')
  // The same user may bind again with a new session, which replaces the old one: 's1' is refused
  // from here on and 's2' passes.
  await call(CH.secret.bind, 'ada', 's2')
  expect(await failureOf(call(CH.secret.claim, 'ada', 's1', NONCE))).toBe('not this login')
  expect(await call(CH.secret.claim, 'ada', 's2', NONCE)).toBeNull()
  expect(() => anyOrMine('bo')).toThrow('not this login')

  unbindSecretVault()
  expect(await failureOf(call(CH.secret.state, 'ada'))).toBe('not this login')
  expect(await failureOf(call(CH.secret.bind, 'bo', 's1'))).toBe('not this login')
  // With nobody bound, `anyOrMine` lets any well-formed id through, while `mine` still refuses
  // even 'ada'.
  expect(anyOrMine('bo')).toBe('bo')
})

test('a login without a user id belongs to whoever binds first, and a sign-out stops a bind under way', async () => {
  let login: MainLogin = { kind: 'legacy', service: 'official' }
  const binding = new Binding(async () => login)
  await binding.bind('ada', 's')
  // Not awaited, so that the unbind below runs while the bind still waits for its login.
  const overtaken = failureOf(binding.bind('ada', 's'))
  binding.unbind()
  // 'bo' fails even after the unbind: the legacy login stays with 'ada', who bound first.
  expect([await overtaken, await failureOf(binding.bind('bo', 's'))]).toEqual(['not this login', 'not this login'])
  login = { kind: 'signed-out' }
  expect([await failureOf(binding.bind('ada', 's')), binding.userId]).toEqual(['not this login', null])
})

test('a server that answers with the id of an account elsewhere gets none of its vault', async () => {
  await call(CH.secret.createIdentity, 'ada', 's1', NONCE, 'Laptop', 'desktop')
  expect(host.stored.has('acct.ada')).toBe(true)
  host.login.service = 'https://liar.example'
  expect(await failureOf(call(CH.secret.bind, 'ada', 's1'))).toBe('bound to another login')
  unbindSecretVault()
  await call(CH.secret.bind, 'ada', 's1')
  // The id is the same but the service differs, so the vault made at 'official' shows up neither
  // as state nor as an account.
  expect([await call(CH.secret.state, 'ada'), await call(CH.secret.accounts)]).toEqual([{ kind: 'none' }, []])

  unbindSecretVault()
  // Signed out, the address given as argument decides whose accounts are listed.
  const accountsAt = [PRODUCTION_SERVER_URL, 'wss://liar.example'].map((server) => call(CH.secret.accounts, server))
  expect(await Promise.all(accountsAt)).toEqual([['ada'], []])
})

const bundle = { madeBySdId: 'a', fromPublish: true, bundle: 'b' }
const envelope = (length: number) => ({ header: 'h', sig: 's', ct: 'c'.repeat(length) })

// Each case runs as 'bo' while 'ada' is bound, so no call can succeed. Good arguments get as far
// as the login check, and bad ones stop before it. `Array(1)` has a hole that must be tested as
// undefined, and `begin: true` is enough to pass whatever `answer` holds.
test.each<[string, unknown[], boolean]>([
  [CH.secret.pin, ['x'.repeat(128)], true],
  [CH.secret.pin, ['x'.repeat(129)], false],
  [CH.secret.signMessage, ['aGk=', 'hash'], false],
  [CH.secret.setVerified, ['bo', 'true'], false],
  [CH.secret.noteHeadAlert, ['keys-changed', 'bo'], false],
  [CH.secret.noteSplitView, ['bo', envelope(SECRET_CT_V2_B64_MAX)], true],
  [CH.secret.noteSplitView, ['bo', envelope(SECRET_CT_V2_B64_MAX + 1)], false],
  [CH.secret.openKeySeals, [Array(1)], false],
  [CH.secret.ringStep, [{ begin: true, answer: 7 }], true],
  [CH.secret.ringStep, [{}], false],
  [CH.secret.ringStep, [{ answer: undefined }], true],
  [CH.secret.ringStep, [{ answer: 'later' }], false],
  [CH.secret.ringStep, [{ answer: Array(256).fill(bundle) }], true],
  [CH.secret.ringStep, [{ answer: Array(257).fill(bundle) }], false],
  [CH.secret.ringStep, [{ answer: { retained: [] } }], true],
  [CH.secret.ringStep, [{ answer: { retained: [], evicted: null } }], false],
  [CH.secret.ringStep, [{ answer: { retained: [{ hkId: 'a', ackedByYou: false }] } }], false],
])('arguments are checked before the login: %s, case %#', async (channel, args, passes) => {
  expect(await failureOf(call(channel, 'bo', ...args))).toBe(passes ? 'not this login' : 'bad input')
})

test('a yes to changed keys counts only when the person confirms it', async () => {
  const directory = new PlayedDirectory()
  const request = await call(CH.secret.createIdentity, 'ada', 's1', NONCE, 'Laptop', 'desktop')
  Reflect.apply(directory.publish, directory, [request])
  const page = directory.page('ada')
  await call(CH.secret.applyOwnPage, 'ada', page)
  expect(await call(CH.secret.accounts)).toEqual(['ada'])
  const answer = async (yes: boolean) => {
    await call(CH.secret.answerKeysChanged, 'ada', yes, page.current?.aikPub)
    return call(CH.secret.state, 'ada')
  }
  // No answer is awaited yet, so this yes changes nothing and opens no dialog, as the check on the
  // mock below proves.
  await answer(true)
  expect(await answer(false)).toHaveProperty('disowned')
  expect(host.confirmKeysChanged).not.toHaveBeenCalled()
  // Holds for one call; after it the mock says yes again, which the last answer relies on.
  host.confirmKeysChanged.mockResolvedValueOnce(false)
  expect(await answer(true)).toHaveProperty('disowned')
  expect(await answer(true)).not.toHaveProperty('disowned')
})
