/*
 * Joins the controller's and the presenter's side over one store, so each can check the other's
 * roles before taking its own. Calls from the person and messages from the mesh go to the side
 * they concern. Policy changes, leaving peers and the end of the call are handled here, because
 * they can touch both sides. The state shown outside is derived from the store and leaves out the
 * policy and sharing fields.
 */
import { isolate } from '../../../../shared/bidi.ts'
import { type Clock, systemClock } from '../../../../shared/clock.ts'
import { patched } from '../../../ground/state/records.ts'
import { derived } from '../../../ground/state/source.ts'
import { createStore } from '../../../ground/state/store.ts'
import { createController } from './controller.ts'
import { PERMISSION_LOST, policyTeardown, TURNED_OFF } from './policy.ts'
import { createPresenter } from './presenter.ts'
import type { ControlContext, RemoteControlState, Roles } from './types.ts'

interface Options extends Pick<ControlContext, 'mesh' | 'toast'> {
  /** The name to show for a peer, such as a nickname. */
  nameFor?(peerId: string, fallback: string): string | null | undefined
  /**
   * Left out, it is the system clock; a test passes one that it can move.
   */
  clock?: Clock
}

const NO_ROLES: Roles = { controllingPeer: null, pendingRequestTo: null, controlledBy: null, incomingRequest: null }

export type RemoteControl = ReturnType<typeof createRemoteControl>

/** Remote control in both roles. The main process alone decides what is injected. */
export function createRemoteControl({ mesh, toast, nameFor, clock = systemClock }: Options) {
  // Asking is allowed from the start, until setPolicy says otherwise.
  const store = createStore({
    ...NO_ROLES,
    controlPausedByHost: false,
    mayRequest: true,
    controlOff: false,
    isScreenSharing: false,
  })
  const { get } = store
  const change = (changes: Partial<ReturnType<typeof get>>) => store.update((state) => patched(state, changes))

  // Empty names count as missing: a known name of '' becomes 'A peer', which also stands in when
  // nameFor returns nothing.
  function label(peerId: string, known: string | null | undefined) {
    const fallback = known || 'A peer'
    return isolate(nameFor?.(peerId, fallback) || fallback)
  }

  const context = { mesh, toast, label, get, change }
  const controller = createController(context, clock)
  const presenter = createPresenter(context, clock)

  function setPolicy(mayRequest: boolean, controlOff: boolean) {
    // Stored before any role ends, so whatever reads the state meanwhile already sees the new
    // policy.
    change({ mayRequest, controlOff })
    // Worked out once from the roles as they stand, before the calls below start to clear them.
    const ends = policyTeardown({ mayRequest, controlOff }, get())
    if (ends.stopControlling) controller.stopControlling()
    if (ends.withdrawPending) controller.withdrawRequest()
    if (ends.stopBeingControlled) presenter.stopBeingControlled()
    if (ends.denyIncoming) presenter.deny()
    // One toast at most, however many roles end. A denied incoming request alone gives none.
    if (ends.stopControlling || ends.withdrawPending || ends.stopBeingControlled) {
      toast(controlOff ? TURNED_OFF : PERMISSION_LOST, 'warn')
    }
  }

  // Sends nothing, since these peers have left or ended it themselves. Only the roles that name a
  // gone peer are cleared.
  function forgetPeers(isGone: (peerId: string) => boolean) {
    const { controllingPeer, pendingRequestTo, controlledBy, incomingRequest } = get()
    if (controllingPeer !== null && isGone(controllingPeer)) change({ controllingPeer: null })
    if (pendingRequestTo !== null && isGone(pendingRequestTo)) change({ pendingRequestTo: null })
    if (incomingRequest && isGone(incomingRequest.peerId)) change({ incomingRequest: null })
    // Goes through closeGate because clearing the role alone would leave the input gate open.
    if (controlledBy && isGone(controlledBy.peerId)) presenter.closeGate()
  }

  return {
    state: derived([store], (): RemoteControlState => {
      // Taken out by name so that the rest, shown, holds only what the outside may see.
      const { mayRequest, controlOff: _off, isScreenSharing: _sharing, ...shown } = get()
      // An incoming request doesn't count, so the person may still ask someone while another waits
      // for an answer.
      const isIdle = shown.controllingPeer === null && shown.pendingRequestTo === null && !shown.controlledBy
      return { ...shown, canRequest: isIdle && mayRequest }
    }),

    requestControl: controller.requestControl,
    stopControlling: controller.stopControlling,
    sendInput: controller.sendInput,
    grant: presenter.grant,
    deny: presenter.refuse,
    stopBeingControlled: presenter.stopBeingControlled,
    setPolicy,

    /** Whether the person shares something that the main process has registered as controllable. */
    setScreenSharing(isScreenSharing: boolean) {
      change({ isScreenSharing })
      if (isScreenSharing) return
      // Both calls do nothing without their role. The denial starts no refusal time, so the peer
      // can ask again about the next share.
      presenter.stopBeingControlled()
      presenter.deny()
    },
    pruneToPeers: (live: Pick<ReadonlySet<string>, 'has'>) => forgetPeers((peerId) => !live.has(peerId)),
    reset() {
      // Clears the roles without telling the peers, and keeps the policy and the sharing flag.
      // Closing the gate then also ends a pause.
      change(NO_ROLES)
      presenter.closeGate()
    },

    meshHandlers: {
      onControlRequest: presenter.onControlRequest,
      onControlInput: presenter.onControlInput,
      onControlDeny: controller.onControlDeny,
      onControlGrant(peerId: string, name?: string) {
        controller.onControlGrant(peerId, name)
        // The grant may have been ignored or withdrawn, so the state decides. Once this person
        // controls someone, a request waiting here can't be accepted any more.
        if (get().controllingPeer !== null) presenter.deny()
      },
      // Covers every role that the peer holds: a controller who lets go, a presenter who ends
      // control, or someone who withdraws a request.
      onControlRevoke: (gone: string) => forgetPeers((peerId) => peerId === gone),
    },
  }
}
