/*
 * Drives the whole AI slice as the page would: actions go in, server frames are handed to it, and
 * the tests look at the state and the frames sent. A manual clock stands in for real time, so the
 * timeouts and the settings window are checked to the millisecond. Each test builds its own slice
 * through start, so nothing carries over between them.
 */
import { expect, test, vi } from 'vitest'
import type { AiConsentRecord, ClientFrame, ServerFrame } from '../../../shared/frames/index.ts'
import { manualClock } from '../../../shared/manual-clock.ts'
import { createAiSync } from './sync.ts'

const TOKEN = { id: 't', name: 'Scribe', createdAt: 1 }
const CREATED: ServerFrame = { type: 'ai-token-created', token: TOKEN, secret: 'hush' }
const AUTH_OK: ServerFrame = {
  type: 'auth-ok',
  self: { id: 'me', username: 'Me#0001', displayName: 'Me' },
  features: {},
}

function start() {
  const clock = manualClock()
  const sent: ClientFrame[] = []
  const options = {
    // push returns the new length, so this send records the frame and always reports success.
    send: (frame: ClientFrame) => sent.push(frame) > 0,
    friendsRef: { current: [{ userId: 'ada', displayName: 'Ada' }] },
    quietRef: { current: new Set<string>() },
    onAiRequest: vi.fn(),
  }
  const { state, actions: ai, handle, reset } = createAiSync(() => options, clock)
  return { clock, sent, get: state.get, ai, handle, reset, ...options }
}

test('a change builds on the last write until that is acknowledged or three seconds old', () => {
  const { clock, ai, handle } = start()
  // Like a switch in the settings, it changes one field on top of the current base and writes the
  // whole set.
  const flip = (fields: object) => ai.updateAiToken('t', { ...ai.aiSettingsBase(TOKEN), ...fields })
  flip({ caps: 3 })
  clock.advance(2000)
  flip({ askFirst: true })
  handle({ type: 'ai-token-list', tokens: [{ ...TOKEN, caps: 3 }] })
  // Write 1 was made at 0 ms and write 2 at 2000 ms. Acknowledging only write 1 leaves write 2
  // pending and restarts its window from 2000, so it counts until 5000.
  handle({ type: 'ai-token-updated', tokenId: 't', seq: 1 })
  clock.advance(2999)
  // At 4999 ms the window is 2999 ms old and askFirst still comes from write 2. One millisecond
  // later the base is the listed token, which has caps 3 and no askFirst.
  expect(ai.aiSettingsBase(TOKEN)).toMatchObject({ caps: 3, askFirst: true })
  clock.advance(1)
  expect(ai.aiSettingsBase(TOKEN)).toMatchObject({ caps: 3, askFirst: false })

  // Either frame drops the pending write at once: seq 3 matches the third flip, and auth-ok clears
  // them all. Caps then come from the list again.
  for (const frame of [{ type: 'ai-token-updated', tokenId: 't', seq: 3 } as const, AUTH_OK]) {
    flip({ caps: 7 })
    handle(frame)
    expect(ai.aiSettingsBase(TOKEN).caps).toBe(3)
  }
})

test('a late secret is shown while the pane is open, and revoked unseen once it has closed', () => {
  const { clock, sent, get, ai, handle } = start()
  ai.requestAiTokens()
  ai.createAiToken('Scribe')
  clock.advance(8000)
  expect(get()).toMatchObject({ aiTokenCreating: false, aiTokenProblem: 'timeout' })
  handle(CREATED)
  expect(get()).toMatchObject({ aiTokenProblem: null, aiTokenReveal: { secret: 'hush' } })

  ai.createAiToken('Scribe')
  ai.releaseAiTokens()
  handle(CREATED)
  // Running past the timeout proves that closing the pane also cancelled the timer, as no
  // 'timeout' problem appears.
  clock.advance(8000)
  expect(sent.at(-1)).toEqual({ type: 'ai-token-revoke', tokenId: 't' })
  expect(get()).toMatchObject({ aiTokenProblem: null, aiTokenReveal: null })
})

test('each request notifies once, and only an allowed friend is quiet', () => {
  const { handle, reset, onAiRequest, quietRef } = start()
  const push = (...permissions: AiConsentRecord[]) => handle({ type: 'ai-permissions', permissions })
  const ada = { fromUserId: 'ada', state: 'pending', requestedAt: 1, held: 2 }
  handle(AUTH_OK)
  // The first push after auth-ok is reported as a snapshot, the next one is not. Ada's unchanged
  // request is not told twice, and a sender missing from friendsRef is called 'Friend'.
  push(ada)
  push(ada, { fromUserId: 'who', state: 'pending', requestedAt: 1 })
  expect(onAiRequest.mock.calls).toEqual([
    ['ada', 'Ada', 1, true, 2],
    ['who', 'Friend', 1, false, undefined],
  ])
  // The second record is quiet too, but its state is 'off', so it must stay out of quietRef.
  push({ ...ada, state: 'allowed', quiet: true }, { ...ada, fromUserId: 'who', state: 'off', quiet: true })
  expect([...quietRef.current]).toEqual(['ada'])
  reset()
  expect(quietRef.current.size).toBe(0)
})

test('an ask gives up after eight seconds, and its late answer still counts while the list is open', () => {
  const { clock, get, ai, handle } = start()
  const asked: ServerFrame = { type: 'ai-ask-result', toUserId: 'ada', outcome: 'asked' }
  ai.requestAiReach()
  handle({ type: 'ai-reach', friends: [{ userId: 'ada', status: 'ask' }] })
  ai.askAiFriend('ada')
  expect([...get().aiAsking]).toEqual(['ada'])
  clock.advance(8000)
  expect([get().aiAsking.size, get().aiAskResults.ada?.outcome]).toEqual([0, 'refused'])
  // The timeout left the row at 'ask', so the late answer can still move it to 'asked'.
  handle(asked)
  expect(get().aiReach).toEqual([{ userId: 'ada', status: 'asked' }])
  ai.releaseAiReach()
  handle(asked)
  expect([get().aiReach, get().aiAskResults]).toEqual([null, {}])
})
