/*
 * Drives recovery through a joined room whose connections are played and whose clock moves when a
 * test advances it. A test sets a connection state or lets a frame arrive, advances the clock,
 * waits for the queued operations and then counts the frames sent or the calls made. The wait
 * matters because recovery work runs on each member's promise chain, after the timer callback has
 * returned.
 */
import { expect, test } from 'vitest'
import { joinedRoom, member } from '../room/test-room.ts'

/**
 * A real zero-delay timer fires after the pending promise callbacks, so operations that are
 * already queued get to run.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

/** We are "m": impolite toward "a", polite toward "z". */
function connectedTo(id: string) {
  const call = joinedRoom(member(id, 'Ada'))
  const [pc] = call.connections
  if (!pc) throw new Error('no connection')
  return { ...call, pc }
}

// Toward "a" there is the first offer and one from each of three watchdog attempts, at 5, 10 and
// 15 s; the remaining rounds show that it then stays quiet. Toward "z" we are polite and no
// watchdog is armed.
test.each([
  ['a', 1 + 3],
  ['z', 0],
])('a connection to %s that never starts is offered %i times', async (id, offers) => {
  const { clock, sent } = connectedTo(id)
  for (let round = 0; round < 6; round++) {
    clock.advance(5000)
    // An attempt is counted when its operation runs, so each round must settle before the clock
    // moves on.
    await settled()
  }
  expect(sent('offer')).toHaveLength(offers)
})

test.each([
  [['disconnected', 'connected'], 0],
  [['disconnected'], 1],
  [['disconnected', 'failed'], 1],
] as const)('%j restarts ICE %i times, with the servers of that moment', (states, restarts) => {
  const { pc, clock, options } = connectedTo('a')
  const iceServers = [{ urls: 'turn:fresh' }]
  options.getIceServers = () => iceServers
  for (const state of states) {
    pc.become(state)
    // One millisecond short of the grace period: a "connected" that follows still cancels the
    // restart, and "failed" must replace the waiting restart, not add a second.
    clock.advance(5999)
  }
  clock.advance(20_000)
  expect(pc.restartIce).toHaveBeenCalledTimes(restarts)
  expect(pc.setConfiguration.mock.calls).toEqual(Array(restarts).fill([{ iceServers }]))
})

test('a sender that is not allowed to send causes three offers, and more only after a pause', async () => {
  const { room, pc, clock, sent } = connectedTo('a')
  const negotiate = async (times: number) => {
    // The played connection doesn't fire this event itself. Its state stays "stable" and its
    // direction "recvonly", so with a live track every call finds the wedge again.
    for (let count = 0; count < times; count++) pc.onsignalingstatechange()
    await settled()
    return sent('offer').length - 1 // the first one is every connection's
  }
  pc.become('connected')
  expect(await negotiate(1)).toBe(0)
  await room.mesh()?.setMicTrack({ readyState: 'live' } as MediaStreamTrack)
  expect(await negotiate(5)).toBe(3)
  // The pause must be longer than 15 000 ms; exactly that much would not reset the count.
  clock.advance(15_001)
  expect(await negotiate(1)).toBe(4)
})

test('an early candidate waits for the offer, and a stranger is answered only if it offers', async () => {
  const { hear, pc, sent, room } = connectedTo('z')
  const sdp = { type: 'offer', sdp: 'v=0' }
  // "x" sends a candidate but no offer, so it must get neither an answer nor an entry among the
  // peers.
  for (const from of ['z', 'x']) hear({ type: 'ice', from, candidate: { candidate: 'c' } })
  await settled()
  expect(pc.addIceCandidate).not.toHaveBeenCalled()
  for (const from of ['z', 'y']) hear({ type: 'offer', from, sdp })
  // "y" has made its offer before this frame names it, so its name has to reach an entry that may
  // already exist.
  hear({ type: 'peer-joined', peer: member('y', 'Ben') })
  await settled()
  expect(pc.addIceCandidate).toHaveBeenCalledOnce()
  expect(new Set(sent('answer').map(({ to }) => to))).toEqual(new Set(['y', 'z']))
  expect(
    room
      .mesh()
      ?.getPeerStates()
      .map(({ name }) => name),
  ).toEqual(['Ada', 'Ben'])
})

test('a track swap does not hang behind a step of a member who left', async () => {
  const { room, pc, clock, hear } = connectedTo('a')
  // The watchdog's step now waits on a promise that never settles and holds up the chain that the
  // swap joins.
  pc.createOffer.mockReturnValue(new Promise(() => {}))
  clock.advance(5000)
  await settled()
  const swap = room.mesh()?.setMicTrack(null)
  hear({ type: 'peer-left', id: 'a' })
  await expect(swap).resolves.toBeUndefined()
})
