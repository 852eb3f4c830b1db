// What the person has decided about their friends' AIs. A record changes only on the server.
import type { AiConsentRecord, ServerFrame } from '../../../shared/frames/index.ts'
import type { AiCore } from './state.ts'

const AI_PRIVACY_STATES = ['allowed', 'off', 'declined']

/** Pending requests are answered on their card, not under Privacy. */
export const aiPrivacyEntries = (records: readonly AiConsentRecord[] | null): AiConsentRecord[] | null =>
  records?.filter(({ state }) => AI_PRIVACY_STATES.includes(state)) ?? null

export const pendingAiRequestFrom = (records: readonly AiConsentRecord[] | null, friendId: string) =>
  records?.find(({ fromUserId, state }) => fromUserId === friendId && state === 'pending')

export function createConsent({ options, send, patch }: AiCore) {
  const seenRequests = new Set<string>()
  let snapshotNext = false

  function notifyOnce({ fromUserId, requestedAt, held }: AiConsentRecord) {
    const key = `${fromUserId}:${requestedAt}`
    if (seenRequests.has(key)) return
    seenRequests.add(key)
    const { friendsRef, onAiRequest } = options()
    const name = friendsRef.current.find(({ userId }) => userId === fromUserId)?.displayName ?? 'Friend'
    onAiRequest?.(fromUserId, name, requestedAt, snapshotNext, held)
  }

  function keepQuiet(records: readonly AiConsentRecord[]) {
    const { quietRef } = options()
    const quiet = records.filter((record) => record.quiet && record.state === 'allowed')
    if (quietRef) quietRef.current = new Set(quiet.map(({ fromUserId }) => fromUserId))
  }

  const actions = {
    requestAiPermissions: () => send({ type: 'ai-permission-list-req' }),
    /** The server refuses the change unless the record is still in state `expect` at version `expectAt`. */
    setAiPermission: (fromUserId: string, allow: boolean, expect: string, expectAt: number, seePresence?: boolean) =>
      send({ type: 'ai-permission-set', fromUserId, allow, expect, expectAt, seePresence }),
    setAiQuiet: (fromUserId: string, quiet: boolean) => send({ type: 'ai-permission-quiet', fromUserId, quiet }),
    setAiPresence: (fromUserId: string, on: boolean) => send({ type: 'ai-permission-presence', fromUserId, on }),
  }

  function handle(frame: ServerFrame) {
    if (frame.type === 'auth-ok') snapshotNext = true
    if (frame.type !== 'ai-permissions') return
    for (const record of frame.permissions) if (record.state === 'pending') notifyOnce(record)
    snapshotNext = false
    patch({ aiPermissions: frame.permissions })
    keepQuiet(frame.permissions)
  }

  function reset() {
    seenRequests.clear()
    snapshotNext = false
    keepQuiet([])
  }

  return { actions, handle, reset }
}
