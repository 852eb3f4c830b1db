import { SECRET_FORWARDING, type SecretDmController } from '../../domains/secret/index.ts'
import type { ByKey } from '../../ground/state/records.ts'

const SECRET_PREFIX = 'sdm:'

interface Consents extends Pick<SecretDmController, 'forwardOutAllowed'> {
  readonly state: { byPeer: ByKey<{ peerAllowsOut?: boolean | null }> }
}

/** Why a plain copy may not leave its secret chat, if so. Asked at sending: either side may have changed their mind. */
export function forwardOutRefusal(
  sourceRef: string,
  controller: Consents | null,
  nameOf: (userId: string) => string | undefined,
): string | null {
  if (!sourceRef.startsWith(SECRET_PREFIX)) return null
  const { hint, theyDont } = SECRET_FORWARDING
  if (!controller) return hint

  const peerId = sourceRef.slice(SECRET_PREFIX.length)
  if (controller.forwardOutAllowed(peerId)) return null
  const name = nameOf(peerId)
  return name && controller.state.byPeer[peerId]?.peerAllowsOut !== true ? theyDont(name) : hint
}
