import { BrowserWindow } from 'electron'
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { CH } from '../../bridge/channels.ts'
import { setWindow } from '../main-window.ts'
import { displayCaptureAllowed, noteCaptureEnded } from '../secret/capture-guard.ts'
import { binding, unbindSecretVault } from '../secret/host.ts'
import { must, TestAccount } from '../secret/vault/test-account.ts'
import { SESSION, type TestInstall } from '../secret/vault/test-vault.ts'
import { secretQrShowing, secretWindowOpen } from '../secret/windows/index.ts'
import { FakeWindow, loadedWindow, settled } from '../secret/windows/test-platform.ts'
import { registerSecretCodeHandlers } from './secret-codes.ts'
import { registerSecretDeviceHandlers } from './secret-devices.ts'

const played = vi.hoisted(() => ({
  handlers: new Map<string, (...args: unknown[]) => unknown>(),
  install: undefined as TestInstall | undefined,
}))

vi.mock('electron', async () => ({
  ...(await import('../secret/windows/test-platform.ts')).platform,
  app: { isPackaged: false, getPath: () => '' },
  safeStorage: {},
}))
vi.mock('../ipc.ts', () => ({ handle: played.handlers.set.bind(played.handlers) }))
vi.mock('../session/index.ts', () => ({ mainLogin: async () => ({ kind: 'account', userId: 'alice' }) }))
// The host's one vault stands for that of the test's install.
vi.mock('../secret/vault/vault.ts', async (original) => {
  const { SecretVault } = await original<typeof import('../secret/vault/vault.ts')>()
  const current = new Proxy({}, { get: (_, name) => member(name) })
  function member(name: string | symbol) {
    const vault = played.install?.vault ?? {}
    const value = Reflect.get(vault, name)
    return typeof value === 'function' ? value.bind(vault) : value
  }
  function Hosted(options: ConstructorParameters<typeof SecretVault>[0]) {
    return options.now ? new SecretVault(options) : current
  }
  return { SecretVault: Hosted }
})

const TICKET = `p_${'A'.repeat(22)}`
const MISTYPED = '0'.repeat(28)

const call = async (channel: string, ...args: unknown[]) => must(played.handlers.get(channel))(...args)

const SHOWING = {
  join: () => call(CH.secret.joinShow, 'alice', 'Desktop', 'desktop'),
  pair: () => call(CH.secret.approvePair, 'alice', TICKET),
  recovery: () => call(CH.secret.recoveryBegin, 'alice'),
}
const KINDS = ['join', 'pair', 'recovery'] as const

async function signIn(kind: keyof typeof SHOWING) {
  const alice = new TestAccount()
  played.install = kind === 'join' ? alice.install() : await alice.first()
  await binding.bind('alice', SESSION)
  return { alice, install: played.install }
}

/** Whether the vault still holds what each kind of window showed. */
const HELD = {
  join: () =>
    call(CH.secret.joinKey, 'nobody', 'AAAA').then(
      () => true,
      () => false,
    ),
  pair: async () => (await call(CH.secret.approveExpectSession, 'phone')) === 'ok',
  recovery: async () => (await call(CH.secret.recoverySave, 'alice')) !== null,
}

beforeAll(() => {
  Reflect.apply(setWindow, null, [new BrowserWindow()])
  registerSecretCodeHandlers()
  registerSecretDeviceHandlers()
})

afterEach(() => {
  unbindSecretVault()
  noteCaptureEnded()
})

test.each([
  ['join', ['sdId', 'fingerprint']],
  ['pair', ['ownFingerprint']],
  ['recovery', ['shown']],
] as const)('the %s code goes to its window, and the page gets only %j', async (kind, fields) => {
  await signIn(kind)
  expect(Object.keys(Object(await SHOWING[kind]()))).toEqual(fields)
  expect(secretQrShowing()).toBe(kind)
  expect(await HELD[kind]()).toBe(true)
  expect(secretQrShowing()).toBeNull()
})

test.each(KINDS)('a sign-out closes the %s window, and the next login cannot go on', async (kind) => {
  await signIn(kind)
  await SHOWING[kind]()
  unbindSecretVault()
  expect(secretWindowOpen()).toBe(false)
  await binding.bind('alice', SESSION)
  expect(await HELD[kind]()).toBe(false)
})

test.each(KINDS)('a %s code that waited behind a question is not shown after a sign-out', async (kind) => {
  const { install } = await signIn(kind)
  let agree = () => {}
  install.answer = () =>
    new Promise((answer) => {
      agree = () => answer(true)
    })
  const blocking = call(CH.secret.resetIdentity, 'alice', SESSION, 'nonce', 'Desktop', 'desktop')
  const waiting = SHOWING[kind]()
  await vi.waitFor(() => expect(install.asked.at(-1)?.kind).toBe('reset'))
  unbindSecretVault()
  await binding.bind('alice', SESSION)
  agree()
  await expect(waiting).rejects.toThrow('not this login')
  expect([await blocking, secretWindowOpen()]).toEqual([null, false])
})

test.each(KINDS)('a share that starts while the %s code is made ends it unseen', async (kind) => {
  const { store } = (await signIn(kind)).install
  const { get } = store
  store.get = (key) => get(key).finally(displayCaptureAllowed)
  await expect(SHOWING[kind]()).rejects.toThrow('screen share live')
  expect([secretWindowOpen(), await HELD[kind]()]).toEqual([false, false])
})

test.each([
  ['join', true],
  ['pair', false],
  ['recovery', false],
] as const)('after the person closes the %s window, the vault holds its code: %s', async (kind, isHeld) => {
  await signIn(kind)
  await SHOWING[kind]()
  FakeWindow.all.at(-1)?.close()
  expect(await HELD[kind]()).toBe(isHeld)
})

test('a recovery key outlives the end of a run, and its own window once it is saved', async () => {
  const { alice, install } = await signIn('recovery')
  await SHOWING.recovery()
  const window = await loadedWindow()
  await call(CH.secret.endRun)
  expect(window.webContents.calls).toHaveLength(1)
  await call(CH.secret.recoverySave, 'alice')
  await alice.land(install, await install.vault.publishing.heldNext('alice'))
  expect(await call(CH.secret.recoverySaved, 'alice')).toBe(true)
})

test('five mistyped recovery codes end with "attempts", and none is stored', async () => {
  const { install } = await signIn('join')
  const result = call(CH.secret.restoreFromWindow, 'alice', 'Desktop', 'desktop')
  const shown = []
  for (let tries = 0; tries < 5; tries++) {
    await vi.waitFor(() => expect(secretWindowOpen()).toBe(true))
    const window = await loadedWindow()
    shown.push(window.webContents.calls[0]?.payload)
    window.answer('submit', `/${MISTYPED}`)
    await settled()
  }
  expect(await result).toEqual({ ok: false, reason: 'attempts' })
  const again = { error: 'That recovery key has a typo. Check it and try again.', value: MISTYPED }
  expect(shown).toMatchObject([{ error: '', value: '' }, again, again, again, again])
  expect([...install.store.entries].join()).not.toContain(MISTYPED)
})

test.each([
  ['bad input', CH.secret.approvePair, 'alice', `${TICKET}A`],
  ['bad input', CH.secret.approveBegin, 'alice', { kind: 'pair', ticket: TICKET }],
  ['bad input', CH.secret.approveBegin, 'alice', { kind: 'qr', raw: '{}' }],
  ['bad input', CH.secret.lostOrStolen, 'bob', SESSION, 'nonce', []],
  ['bad input', CH.secret.restoreBlob, 'alice', 'AAAA', 1.5],
  ['bad input', CH.secret.seedContact, 'alice', 'bob', { header: 'AA', ctHash: 'A=', sig: 'AA' }],
  ['not this login', CH.secret.wipe, 'bob'],
  ['not this login', CH.secret.vetoSig, 'bob', 'r1'],
  ['not this login', CH.secret.restorePublish, 'alice', 'other-session', 'nonce'],
  ['not this login', CH.secret.restoreFromWindow, 'bob', 'Desktop', 'desktop'],
])('"%s" from %s', async (refusal, channel, ...args) => {
  await signIn('join')
  await expect(call(channel, ...args)).rejects.toThrow(refusal)
})

test('a reset can be vetoed while signed out', async () => {
  await signIn('pair')
  unbindSecretVault()
  expect(await call(CH.secret.vetoSig, 'alice', 'r1')).toHaveLength(86)
})
