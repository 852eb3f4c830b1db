/*
 * Turns the call's policy into who may ask for control and what has to end. Losing the permission
 * to ask ends only the asking side's roles, while turning control off ends the presenting side's
 * as well.
 */
import type { ControlPolicy, Roles } from './types.ts'

export const NOT_ALLOWED = "Remote control isn't allowed in this call."
export const TURNED_OFF = 'Remote control was turned off for this call.'
export const PERMISSION_LOST = 'You can no longer ask for remote control in this call.'

export const mayAsk = ({ mayRequest, controlOff }: ControlPolicy): boolean => mayRequest && !controlOff

/** Which sessions and requests end under a policy. */
export const policyTeardown = (policy: ControlPolicy, roles: Roles) => ({
  stopControlling: roles.controllingPeer !== null && !mayAsk(policy),
  withdrawPending: roles.pendingRequestTo !== null && !mayAsk(policy),
  stopBeingControlled: roles.controlledBy !== null && policy.controlOff,
  denyIncoming: roles.incomingRequest !== null && policy.controlOff,
})
