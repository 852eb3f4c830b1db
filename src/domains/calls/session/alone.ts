// Everyone else has left: the camera goes off, and after a while the call is left too.
import { type CallContext, keyedTimer } from './context.ts'

export const ALONE_GRACE_MS = 60_000 // no shorter than a ring, for which one waits in an emptied call, too
const ROSTER_SETTLE_MS = 5000

export function createAlone({ options, clock, line, get, change }: CallContext, leave: () => void) {
  const countdown = keyedTimer(clock, ALONE_GRACE_MS, leave)
  /** The client id of the last call that had someone else in it. A call that never had is not alone. */
  let sharedCall: string | null = null
  /** Whoever was expected in the room has gone while this side was joining. */
  const emptyTimer = keyedTimer(clock, ROSTER_SETTLE_MS, () => {
    sharedCall = get().clientId
    follow()
  })

  /** The caller whose ring was answered, or those who were here before a restart. */
  function expectsSomeone() {
    const { log, rejoined, connStatus } = get()
    return connStatus === 'connected' && (rejoined !== null || log?.direction === 'incoming')
  }

  function becomeAlone() {
    const { autoLeaveWhenAlone, notifications, foreground } = options()
    const leavesByItself = autoLeaveWhenAlone && get().binding.kind !== 'voice'
    change({ alone: { deadline: leavesByItself ? clock.now() + ALONE_GRACE_MS : null } })
    line.disableCamera()
    const onReturn = () => foreground.setCallMinimized(false)
    notifications.notifyAloneInCall({ minimized: foreground.callMinimized, onReturn })
  }

  /** Holds until someone joins again. */
  function stayInCall() {
    if (get().alone?.deadline) change({ alone: { deadline: null } })
  }

  function follow() {
    const { view, peerCount, clientId, alone } = get()
    if (view !== 'call' || peerCount > 0) {
      sharedCall = view === 'call' ? clientId : null
      change({ alone: null })
    } else if (alone) {
      if (!options().autoLeaveWhenAlone) stayInCall()
    } else if (sharedCall === clientId) becomeAlone()
    countdown(get().alone?.deadline ?? false)
    emptyTimer(view === 'call' && sharedCall !== clientId && expectsSomeone() && clientId)
  }

  return { follow, stayInCall }
}
