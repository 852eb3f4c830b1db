/*
 * Receives control requests on the sharing side, holds one at a time for an answer, and passes the
 * granted peer's input to the main process. A request waits in shared state until grant makes its
 * sender the controller and opens the input gate, or until it is denied. A frame is forwarded only
 * if it comes from that controller, can be read and is in order. Closing the gate ends the
 * listeners, the role and the pause together.
 */
import type { Bridge } from '../../../../bridge/api.ts'
import type { Clock } from '../../../../shared/clock.ts'
import { type ControlInputFrame, readControlInput } from '../../../../shared/frames/control.ts'
import { unreachable } from '../../../../shared/unreachable.ts'
import { UNREAD_MS } from '../../../ground/ui/controls/index.ts'
import { createInputOrder } from './lossy-input.ts'
import type { ControlContext, ControlPeer } from './types.ts'

const NOT_CONTROLLABLE =
  "Remote control isn't available for what you're sharing — share a screen, or another app's window."
const UNAVAILABLE = 'Remote control is unavailable on this machine.'
const REFUSAL_HOLDS_MS = 3000 // or the question would come back with every click

type Gate = Bridge['input']

const inputGate = () => window.palvorin?.input

function forward(gate: Gate, frame: ControlInputFrame) {
  switch (frame.t) {
    case 'move':
      return gate.move(frame.x, frame.y)
    case 'btn':
      return gate.button(frame.b, frame.down, frame.x, frame.y)
    case 'wheel':
      return gate.wheel(frame.dy, frame.dx)
    case 'key':
      return gate.key(frame.vk, frame.down, frame.ext)
    case 'text':
      return gate.text(frame.ch)
    default:
      return unreachable(frame)
  }
}

/** The side that shares, answers requests and hands the controller's input to the main process. */
export function createPresenter({ mesh, toast, label, get, change }: ControlContext, clock: Clock) {
  // Replaced with each grant, since frame numbers hold for one session. Otherwise a new controller
  // starting at 1 would lose every key that the last one had numbered higher.
  let isInOrder = createInputOrder()
  let stopListening: (() => void)[] = []
  let askedAt = 0
  const refusedAt = new Map<string, number>()

  function canBeControlled() {
    const { isScreenSharing, controlledBy, controllingPeer, controlOff } = get()
    return isScreenSharing && !controlledBy && controllingPeer === null && !controlOff
  }

  // Someone never refused counts from minus infinity, so the difference is infinite and the test
  // is false. A refusal still holds after 2999 ms and has ended at 3000.
  const isRefused = (peerId: string) =>
    clock.monotonic() - (refusedAt.get(peerId) ?? Number.NEGATIVE_INFINITY) < REFUSAL_HOLDS_MS

  // Doesn't start the refusal time, so a peer denied here may ask again at once.
  function deny() {
    const { incomingRequest } = get()
    if (!incomingRequest) return
    change({ incomingRequest: null })
    mesh()?.sendControlDeny(incomingRequest.peerId)
  }

  /** Ends the session without a word to the controller. */
  function closeGate() {
    // The splice empties the list as it is read, so closing twice stops each listener once.
    for (const stop of stopListening.splice(0)) stop()
    change({ controlledBy: null, controlPausedByHost: false })
    inputGate()
      ?.setControl(false)
      .catch((error) => console.warn('[control] the input gate did not close', error))
  }

  function stopBeingControlled() {
    const { controlledBy } = get()
    if (!controlledBy) return
    // Clears controlledBy, which is why the peer was read before it.
    closeGate()
    mesh()?.sendControlRevoke(controlledBy.peerId)
  }

  async function openGate(gate: Gate, controller: ControlPeer) {
    // Attached before the gate is asked to open, so a pause right after opening is not missed.
    stopListening = [
      gate.onControlPaused(() => change({ controlPausedByHost: true })),
      gate.onControlResumed(() => change({ controlPausedByHost: false })),
    ]
    // A failed call counts as a refusal.
    const opened = await gate.setControl(true).catch(() => false)
    // Compares the object and not the peer id. During the wait this session may have ended and the
    // same peer been granted a new one, which an old refusal must not end.
    if (opened || get().controlledBy !== controller) return
    stopBeingControlled()
    toast((await gate.available().catch(() => false)) ? NOT_CONTROLLABLE : UNAVAILABLE, 'warn')
  }

  return {
    deny,
    closeGate,
    stopBeingControlled,

    /** The person's own answer; `deny` is what follows from something else. */
    refuse() {
      const { incomingRequest } = get()
      // Noted before deny clears the request and, with it, the peer's id.
      if (incomingRequest) refusedAt.set(incomingRequest.peerId, clock.monotonic())
      deny()
    },

    grant() {
      const controller = get().incomingRequest
      // A click that comes too early leaves the request open, so a later one can still answer it.
      if (!controller || clock.monotonic() - askedAt < UNREAD_MS) return
      // Things may have changed since the request came, such as this person now controlling
      // someone.
      if (!canBeControlled()) return deny()
      isInOrder = createInputOrder()
      change({ incomingRequest: null, controlledBy: controller })
      mesh()?.sendControlGrant(controller.peerId)
      toast(`${label(controller.peerId, controller.name)} is now controlling your screen`, 'info')
      const gate = inputGate()
      // Not awaited: the grant has gone out already, and openGate takes it back if the gate
      // refuses.
      if (gate) void openGate(gate, controller)
    },

    onControlRequest(peerId: string) {
      const { incomingRequest } = get()
      // A repeat from the waiting peer gets no denial and doesn't restart the unread time.
      if (incomingRequest?.peerId === peerId) return
      // The first request stays, or a click that was meant for one person would let another in.
      if (incomingRequest || !canBeControlled() || isRefused(peerId)) return mesh()?.sendControlDeny(peerId)
      askedAt = clock.monotonic()
      change({ incomingRequest: { peerId, name: mesh()?.getPeerName(peerId) || 'A peer' } })
    },

    onControlInput(peerId: string, received: unknown) {
      const gate = inputGate()
      if (!gate || peerId !== get().controlledBy?.peerId) return
      const frame = readControlInput(received)
      // The order test comes last because it records the frame as the newest, which an unreadable
      // one must not become.
      if (frame && isInOrder(frame)) forward(gate, frame)
    },
  }
}
