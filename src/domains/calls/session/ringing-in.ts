// A ring that isn't answered: declined, refused as busy, or left to expire.
import { RING_TIMEOUT_MS } from '../../../../shared/frames/calls.ts'
import { ringCallLog } from '../call-log.ts'
import type { IncomingRing } from '../invites.ts'
import type { CallContext } from './context.ts'
import type { Joining } from './joining.ts'
import type { Lifecycle } from './lifecycle.ts'

/** The caller gives up this much later than the ring ends. */
export const RING_OUT_GRACE_MS = 3000
const RING_EXPIRY_CHECK_MS = 1000

export function createRingingIn(context: CallContext, { leave }: Lifecycle, { onFriendCall, moveToCaller }: Joining) {
  const { options, gateway, clock, get } = context
  const calls = gateway.calls.get
  let arrival: { key: string; stop(): void } | null = null

  function endRing(ring: IncomingRing, ending: 'declined' | 'busy' | 'timeout', callerWaits = true) {
    calls().clearIncomingCall()
    if (callerWaits) calls().declineCall(ring.from.userId, ring.roomId)
    calls().sendCallLog(ringCallLog(ring, ending))
  }

  /** It is refused as busy, unless this call is with the caller: they were cut off, or the two ring each other. */
  function ringDuringCall(ring: IncomingRing) {
    const { room, log, callingOut } = get()
    if (callingOut === 'declined') return leave() // that call is over, and this one may ring
    const isWithCaller = log?.withUserId === ring.from.userId && !log.group
    if (ring.roomId === room) calls().clearIncomingCall()
    else if (!isWithCaller) endRing(ring, 'busy')
    // Of two who ring each other, only one may move.
    else if (callingOut && room < ring.roomId) calls().clearIncomingCall()
    else moveToCaller()
  }

  /** By the time of day, which goes on while the machine sleeps; the timer covers a clock that was set back. */
  function timeRing(): () => void {
    const arrivedAt = clock.now()
    const age = () => clock.now() - arrivedAt
    function expire() {
      const ring = calls().incomingCall
      if (!ring) return
      const { from } = ring
      endRing(ring, 'timeout', age() <= RING_TIMEOUT_MS + RING_OUT_GRACE_MS)
      options().notifications.notifyMissedCall(from.userId, from.displayName, () => onFriendCall(from))
    }
    const cancelEnd = clock.after(RING_TIMEOUT_MS, expire)
    const stopChecks = clock.every(RING_EXPIRY_CHECK_MS, () => age() >= RING_TIMEOUT_MS && expire())
    return () => {
      cancelEnd()
      stopChecks()
    }
  }

  function stop() {
    arrival?.stop()
    arrival = null
  }

  return {
    stop,
    follow() {
      const ring = calls().incomingCall
      if (!ring) return stop()
      if (get().view === 'call') return ringDuringCall(ring)
      const key = `${ring.from.userId}|${ring.roomId}`
      if (arrival?.key === key) return
      stop()
      arrival = { key, stop: timeRing() }
    },
    declineIncoming() {
      const ring = calls().incomingCall
      if (ring) endRing(ring, 'declined')
    },
  }
}
