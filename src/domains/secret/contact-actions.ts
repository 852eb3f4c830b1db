/*
 * Turns what is known of a contact's keys into the wording shown for it, and runs the trust action
 * that the wording offers. The action goes to the identity controller; its result is not returned
 * here, and a caller sees only `busy` rise and fall.
 */
import { useState } from 'react'
import { guardedAnswer } from '../../ground/gateway/guarded.ts'
import type { SecretSyncController } from './identity/controller.ts'
import { type SecretContactEntry, standingOf } from './identity/state.ts'
import { useSecretApi } from './sync.ts'
import { type SecretContactText, secretContactText } from './wording/contact.ts'

type ActionKind = NonNullable<SecretContactText['action']>['kind']

/** Someone who was never looked up reads as loading. */
export const contactEntryText = (contact?: SecretContactEntry) => {
  const pin = contact?.pin
  return secretContactText({
    state: standingOf(contact),
    reason: contact?.reason,
    verified: pin?.verified,
    linked: pin?.pendingChange?.linked,
    forked: pin?.forked,
    vouched: pin?.vouched !== undefined,
  })
}

/** The vault asks the person before it trusts anything. */
function runSecretContactAction(controller: SecretSyncController, userId: string, kind: ActionKind): Promise<void> {
  if (kind === 'accept') return controller.acceptChange(userId)
  // Whatever is neither "accept" nor "repin" sets the verified mark: "verify" passes true, any
  // other kind passes false and so takes the mark away.
  return kind === 'repin' ? controller.reverify(userId) : controller.setVerified(userId, kind === 'verify')
}

/** The outcome shows in the contact's entry. */
export function useContactAction(userId: string) {
  const controller = useSecretApi((api) => api.controller)
  const [busy, setBusy] = useState(false)
  async function run(kind: ActionKind) {
    if (!controller) return
    setBusy(true)
    // `guardedAnswer` takes in a failure, so `busy` also falls after an action that failed.
    await guardedAnswer('changing a contact’s trust', () => runSecretContactAction(controller, userId, kind))
    setBusy(false)
  }
  return { busy, run }
}
