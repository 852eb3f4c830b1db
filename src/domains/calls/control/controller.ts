/*
 * Takes the asking side from no role to a pending request, on to control and back, with the roles
 * kept in shared state. A request is recorded once the mesh has sent it, and an answer counts only
 * from the peer recorded there. Withdrawing and stopping both go through revoke, which clears the
 * role and tells the peer.
 */
import type { Clock } from '../../../../shared/clock.ts'
import { createInputSender } from './lossy-input.ts'
import { mayAsk, NOT_ALLOWED } from './policy.ts'
import type { ControlContext } from './types.ts'

const STILL_CONNECTING = 'Still connecting to this peer — try again in a moment.'

/** The side that asks for control and sends input. */
export function createController({ mesh, toast, label, get, change }: ControlContext, clock: Clock) {
  // Does nothing when the role is empty, so callers needn't check. The role is cleared even
  // without a mesh to send through.
  function revoke(role: 'controllingPeer' | 'pendingRequestTo') {
    const peerId = get()[role]
    if (peerId === null) return
    change({ [role]: null })
    mesh()?.sendControlRevoke(peerId)
  }

  const withdrawRequest = () => revoke('pendingRequestTo')

  return {
    withdrawRequest,
    stopControlling: () => revoke('controllingPeer'),

    requestControl(peerId: string) {
      const { controllingPeer, controlledBy, pendingRequestTo } = get()
      if (controllingPeer !== null || controlledBy) return
      if (!mayAsk(get())) return toast(NOT_ALLOWED, 'warn')
      if (!mesh()?.isControlChannelOpen(peerId)) return toast(STILL_CONNECTING, 'warn')
      // Asking someone else withdraws the earlier request first, so two peers never wait at once.
      if (pendingRequestTo !== peerId) withdrawRequest()
      if (!mesh()?.sendControlRequest(peerId)) return toast(STILL_CONNECTING, 'warn')
      change({ pendingRequestTo: peerId })
      toast('Control requested…', 'info')
    },

    onControlGrant(peerId: string, name?: string) {
      // A grant that arrives after the request was withdrawn finds another peer or null here and
      // is dropped.
      if (peerId !== get().pendingRequestTo) return
      // The person may have let someone else in while waiting, and nobody is on both sides at once.
      if (!mayAsk(get()) || get().controlledBy) return withdrawRequest()
      change({ pendingRequestTo: null, controllingPeer: peerId })
      toast(`Controlling ${label(peerId, name)}'s screen — press Esc to release`, 'success')
    },

    onControlDeny(peerId: string, name?: string, reason?: string) {
      if (peerId !== get().pendingRequestTo) return
      change({ pendingRequestTo: null })
      if (reason === 'not-allowed') toast(NOT_ALLOWED, 'warn')
      else toast(`${label(peerId, name)} denied your control request`, 'info')
    },

    /** Returns whether the frame was sent. */
    sendInput: createInputSender(clock, (frame) => {
      // Read at every send, including the delayed repeats of a release, so those no longer go out
      // once control has ended.
      const { controllingPeer } = get()
      return controllingPeer !== null && (mesh()?.sendControlInput(controllingPeer, frame) ?? false)
    }),
  }
}
