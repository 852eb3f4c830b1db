/*
 * Runs the device link on a manual clock against a played server. The tests check when a code is
 * replaced, how long an old one is still asked about, when screen protection goes on and off, and
 * which secret-chat approvals go on or are cancelled. `start` sets a link going and returns
 * `pass`, which moves time on and gives back the state; a test changes the server's answers in
 * between. The tables on mint errors and app manifests call plain functions and need no clock.
 */
import { expect, test, vi } from 'vitest'
import type { HttpResult } from '../../../../../bridge/records.ts'
import { manualClock } from '../../../../../shared/manual-clock.ts'
import { createDeviceLink, type LinkHost, mintErrorMessage } from './device-link.ts'
import { mobileAppState } from './mobile-app.ts'

async function start({
  lifeMs = 60_000,
  aheadMs = 0,
  ...played
}: Partial<LinkHost> & { lifeMs?: number; aheadMs?: number } = {}) {
  const clock = manualClock()
  const statuses: Record<string, string> = {}
  const protection: boolean[] = []
  let minted = 0
  const host = {
    clock,
    async mint() {
      // The server's own time, which lies behind the local clock by aheadMs. The expiry is counted
      // from it.
      const servedAt = clock.now() - aheadMs
      return { status: 200, body: { code: `c${++minted}`, expiresAt: servedAt + lifeMs }, servedAt }
    },
    statusOf: vi.fn(async (code: string) => ({ status: 200, body: { status: statuses[code] ?? 'pending' } })),
    protect: async (on: boolean) => protection.push(on),
    onRedeemed: vi.fn(),
  }
  // What a test passes in replaces the host's part for the link only. The returned object still
  // holds the defaults, so a test has to keep its own mock at hand.
  const link = createDeviceLink({ ...host, ...played })
  // A real timer, not the manual clock: it fires after the promises already waiting have run.
  const settle = () => new Promise((settled) => setTimeout(settled))
  // Goes second by second, because an answer may set the next timer. One big jump would miss the
  // timers that are set on the way.
  async function pass(seconds: number) {
    await settle()
    for (let second = 0; second < seconds; second++) {
      clock.advance(1000)
      await settle()
    }
    return link.state.get()
  }
  const stop = link.start()
  await settle()
  return { ...host, link, stop, pass, statuses, protection }
}

// A code goes five seconds before its end: 60 − 5 = 55. In the second case the local clock is 55 s
// ahead, so by that clock only 5 s seem left, yet the code must still stay for 55. In the third, 4
// − 5 would be negative, and one second is the least.
test.each([
  [{ lifeMs: 60_000 }, 55],
  [{ lifeMs: 60_000, aheadMs: 55_000 }, 55],
  [{ lifeMs: 4000 }, 1],
])('%o: the code is replaced after %i s', async (server, seconds) => {
  const { pass } = await start(server)
  expect(await pass(seconds - 1)).toEqual({ at: 'ready', code: 'c1' })
  expect(await pass(1)).toEqual({ at: 'ready', code: 'c2' })
})

test('a phone that redeems the old code in its last second is noticed, and that outlasts a search', async () => {
  const { pass, statuses, link, stop, clock, onRedeemed, protection } = await start({ lifeMs: 10_000 })
  await pass(10)
  // By now c1 has been off the screen for five seconds and its ten are just over. It must still be
  // asked about for a moment, or this sign-in would go unseen.
  statuses.c1 = 'redeemed'
  expect(await pass(2)).toEqual({ at: 'redeemed' })
  expect([clock.pendingTimers(), onRedeemed.mock.calls.length, protection.at(-1)]).toEqual([0, 1, false])
  // Closing and reopening the pane keeps the result; only a refresh asks for a new code.
  stop()
  link.start()
  expect(await pass(0)).toEqual({ at: 'redeemed' })
  await link.refresh()
  expect(link.state.get().at).toBe('ready')
})

test('an old code is given up after its time; "expired" replaces only the code on the screen', async () => {
  const { pass, statuses, statusOf } = await start({ lifeMs: 20_000 })
  await pass(21)
  statusOf.mockClear()
  statuses.c2 = 'expired'
  expect(await pass(3)).toEqual({ at: 'ready', code: 'c3' })
  // c1 was replaced at 15 s and ended at 20 s, so after 21 s only c2 is asked about. Its “expired”
  // brings c3 at once, well before c2 would be replaced at 30 s.
  expect(statusOf.mock.calls).toEqual([['c2']])
})

test('stopping ends polls and protection, and drops a late answer', async () => {
  const { stop, link, pass, clock, protection } = await start()
  stop()
  // Stopped before its mint is answered. The late code must neither show nor turn the protection
  // on again, which is why only the first start's pair is recorded.
  link.start()()
  expect(await pass(0)).toEqual({ at: 'minting' })
  expect([clock.pendingTimers(), protection]).toEqual([0, [true, false]])
})

test('no second poll starts while one is unanswered', async () => {
  const statusOf = vi.fn(() => new Promise<null>(() => {}))
  await (await start({ statusOf })).pass(10)
  expect(statusOf).toHaveBeenCalledOnce()
})

// Only a live screen share keeps the code off the screen. Where protection merely isn't available,
// the code is shown all the same.
test.each([
  ['screen share live', 'error'],
  ['not available', 'ready'],
])('protection refused with "%s": %s', async (reason, at) => {
  const { link } = await start({ protect: () => Promise.reject(new Error(reason)) })
  expect(link.state.get().at).toBe(at)
})

// The last case has status 200 but no expiry, so a good status alone doesn't make a usable answer.
test.each<[HttpResult | null, string]>([
  [null, 'Are you online?'],
  [{ status: 0, body: { error: 'insecure-server-url' } }, 'isn’t allowed'],
  [{ status: 401, body: {} }, 'signed in'],
  [{ status: 429, body: {} }, 'Too many'],
  [{ status: 200, body: { code: 'c' } }, 'Something went wrong'],
])('a mint answered %j says "%s"', (result, words) => {
  expect(mintErrorMessage(result)).toContain(words)
})

// User name, password and fragment are cut off, and the query stays. The address has to be on the
// server's own origin, port included. In the third case the server's name is only the user part.
// The blob address does have the server's origin, so the scheme must count too.
test.each([
  [{ apkUrl: 'https://me:pw@chat.example/a.apk?v=1#x' }, 'https://chat.example/a.apk?v=1'],
  [{ apkUrl: 'https://chat.example:444/a.apk' }, null],
  [{ apkUrl: 'https://chat.example@evil.example/a.apk' }, null],
  [{ apkUrl: 'blob:https://chat.example/.evil.example' }, null],
  [{ apkUrl: '/a.apk' }, null],
  [{ size: 0 }, null],
  [{ versionName: '' }, null],
])('a manifest with %j offers %s', (fields, apkUrl) => {
  const body = { versionName: '2.1', apkUrl: 'https://chat.example/a.apk', size: 9, ...fields }
  expect(mobileAppState({ status: 200, body }, 'https://chat.example/')).toMatchObject(
    apkUrl ? { info: { apkUrl } } : { message: expect.stringContaining('HTTP 200') },
  )
})

/**
 * Numbers its secrets in the order of the approvals, not of the codes.
 */
function playApprover() {
  let opened = 0
  return {
    approveLink: vi.fn(async () => ({ sdId: 'desk', aPub: 'pub', s: `s${++opened}` })),
    cancelRun: vi.fn(),
    linkRedeemed: vi.fn(async () => {}),
  }
}

test.each([
  ['the code on the screen', 'c3', [['phone']], ['s1']],
  ['an older code', 'c2', [], ['s1', 's2']],
])('a phone redeems %s: only that code’s own approval goes on', async (_, redeemed, handedOver, cancelled) => {
  let scanned = ''
  const statusOf = async (code: string) => ({
    status: 200,
    body: code === scanned && { status: 'redeemed', sessionId: 'phone' },
  })
  const { link, pass, stop } = await start({ statusOf })
  const approver = playApprover()
  // c1 was made without an approver, so c2 gets s1 and c3, after 55 s, gets s2. If c3 is redeemed,
  // s2 goes on and s1 is cancelled; if c2 is, neither goes on.
  link.start(approver)
  expect(await pass(55)).toMatchObject({ code: 'c3', secret: { s: 's2' } })
  scanned = redeemed
  expect(await pass(3)).toEqual({ at: 'redeemed' })
  stop()
  expect(approver.linkRedeemed.mock.calls).toEqual(handedOver)
  expect(approver.cancelRun.mock.calls.map(([material]) => material.s)).toEqual(cancelled)
})

test('a code that is redeemed just before its replacement keeps its approval', async () => {
  let isRedeemed = false
  const statusOf = async () => ({ status: 200, body: isRedeemed && { status: 'redeemed', sessionId: 'phone' } })
  const { link, pass } = await start({ statusOf })
  const approver = playApprover()
  link.start(approver)
  await pass(54)
  // The sign-in falls into the very second in which the replacement is due, and it has to win.
  isRedeemed = true
  expect(await pass(1)).toEqual({ at: 'redeemed' })
  expect([approver.linkRedeemed.mock.calls, approver.cancelRun.mock.calls]).toEqual([[['phone']], []])
})

test('an approval is cancelled when its code never shows: during a share, or after the pane closed', async () => {
  const { link, pass, stop } = await start({ protect: () => Promise.reject(new Error('screen share live')) })
  const approver = playApprover()
  link.start(approver)
  expect((await pass(0)).at).toBe('error')
  // The pane closes while the approval is being opened. It arrives with no code to belong to, so
  // it has to be cancelled too.
  approver.approveLink.mockImplementationOnce(async () => {
    stop()
    return { sdId: 'desk', aPub: 'pub', s: 'late' }
  })
  await link.refresh()
  expect(approver.cancelRun.mock.calls.map(([material]) => material.s)).toEqual(['s1', 'late'])
})
