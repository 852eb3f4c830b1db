import { useEffect, useState } from 'react'
import { systemClock } from '../../../../shared/clock.ts'
import { isSameName } from '../../../../shared/display-name.ts'
import type { CommunityRecord } from '../../../../shared/frames/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { useCommunitiesApi } from '../context.ts'
import { useEchoWait, useOnline } from './echo-wait.ts'
import type { RoleDraft } from './role-draft.ts'

type Creation =
  | { stage: 'held'; role: RoleDraft }
  | { stage: 'sent' | 'lapsed'; name: string; knownIds: readonly string[]; at: number }

/** A new role is held back while offline, so that it can still be discarded and is never asked for twice. */
export function useRoleCreation({ id, roles }: CommunityRecord) {
  const createRole = useCommunitiesApi((api) => api.createRole)
  const online = useOnline()
  const [creating, setCreating] = useState<Creation | null>(null)
  const isHeld = creating?.stage === 'held'

  const sendHeld = useStable(() => {
    if (!isHeld) return
    const { name, ...options } = creating.role
    createRole(id, name, options)
    setCreating({ stage: 'sent', name, knownIds: roles.map((role) => role.id), at: systemClock.monotonic() })
  })
  useEffect(() => {
    if (online && isHeld) sendHeld()
  }, [online, isHeld, sendHeld])
  // The form has said "Creating…": when it closes, the outbox keeps that promise.
  useEffect(() => sendHeld, [sendHeld])

  const sent = isHeld ? null : creating
  useEchoWait(sent?.stage === 'sent' ? sent : null, () => setCreating(sent && { ...sent, stage: 'lapsed' }))

  return {
    pending: isHeld || sent?.stage === 'sent',
    /** The role that was asked for, also when it comes late. */
    landed:
      sent &&
      roles.find((role) => !role.managed && isSameName(role.name, sent.name) && !sent.knownIds.includes(role.id)),
    create: (draft: RoleDraft) => setCreating({ stage: 'held', role: { ...draft, name: draft.name.trim() } }),
    forget: () => setCreating(null),
  }
}
