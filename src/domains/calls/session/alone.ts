// Everyone else has left: microphone, camera and screen share end, so that nobody who joins later hears or sees what wasn't
// meant for them, and after a while the call is left too.
import { type CallContext, keyedTimer } from './context.ts'

const ALONE_GRACE_MS = 60_000
const RETURN_WAIT_MS = 10_000 // for whoever was cut off or has reloaded their page
const ROSTER_SETTLE_MS = 5000
const MUTED_NOTICE_MS = 20_000

export function createAlone({ options, clock, line, get, change, toast }: CallContext, leave: () => void) {
  const countdown = keyedTimer(clock, ALONE_GRACE_MS, leave)
  const returnTimer = keyedTimer(clock, RETURN_WAIT_MS, () => change({ expectedIds: [] }))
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

  /** There one waits for others. Any other call is over for most people once everyone has left. */
  const isMeetingPlace = () => get().binding.kind === 'voice'

  function becomeAlone() {
    const { autoLeaveWhenAlone, notifications, foreground } = options()
    const leavesByItself = autoLeaveWhenAlone && !isMeetingPlace()
    change({ alone: { deadline: leavesByItself ? clock.now() + ALONE_GRACE_MS : null } })
    // After a restart the others may be on their way, too.
    if (isMeetingPlace() || get().rejoined !== null) line.stopShowing()
    else line.switchOff()
    const onReturn = () => foreground.setCallMinimized(false)
    notifications.notifyAloneInCall({ minimized: foreground.callMinimized, onReturn })
  }

  function tellMuted() {
    const action = { label: 'Unmute', onClick: line.unmute }
    toast('Everyone had left, so you’re muted.', 'info', { duration: MUTED_NOTICE_MS, action })
  }

  /** Holds until someone joins again. */
  function stayInCall() {
    if (get().alone?.deadline) change({ alone: { deadline: null } })
  }

  function follow() {
    const { view, peerCount, peerIds, clientId, alone } = get()
    if (view !== 'call' || peerCount > 0) {
      if (view === 'call' && alone && !isMeetingPlace() && !line.switches().micOn) tellMuted()
      sharedCall = view === 'call' ? clientId : null
      change({ alone: null, expectedIds: peerIds })
    } else if (alone) {
      if (!options().autoLeaveWhenAlone) stayInCall()
    } else if (sharedCall === clientId) becomeAlone()
    for (const timer of [returnTimer, countdown]) timer(Boolean(get().alone?.deadline) && clientId)
    emptyTimer(view === 'call' && sharedCall !== clientId && expectsSomeone() && clientId)
  }

  return { follow, stayInCall }
}
