import { useEffect, useState } from 'react'
import { systemClock } from '../../../../shared/clock.ts'
import { type CommunityRecord, changedFields, useCommunitiesApi } from '../../../domains/communities/index.ts'
import { draftOf, type OverviewDraft, pendingChanges } from './draft.ts'

const SAVED_MARK_MS = 2500

/** A field that changes on the server takes the new value; the others stay as typed. */
function useFollowingDraft(live: OverviewDraft) {
  const [base, setBase] = useState(live)
  const [draft, setDraft] = useState(live)
  const moved = changedFields(base, live)
  if (Object.keys(moved).length > 0) {
    setBase(live)
    setDraft({ ...draft, ...moved })
  }
  return [draft, setDraft] as const
}

export function useOverviewForm(community: CommunityRecord, isOwner: boolean) {
  const updateCommunity = useCommunitiesApi((api) => api.updateCommunity)
  const live = draftOf(community)
  const [typed, setTyped] = useFollowingDraft(live)
  const draft = isOwner ? typed : { ...typed, retentionDays: live.retentionDays }
  const changes = pendingChanges(draft, community)

  const [saved, setSaved] = useState(false)
  useEffect(() => (saved ? systemClock.after(SAVED_MARK_MS, () => setSaved(false)) : undefined), [saved])

  function edit(fields: Partial<OverviewDraft>) {
    setTyped((held) => ({ ...held, ...fields }))
    setSaved(false) // taking back a refused change must not read "Saved"
  }
  function save() {
    for (const { patch } of changes) updateCommunity(community.id, patch)
    setSaved(true)
  }
  return { community, draft, changes, saved, edit, save, discard: () => edit(live) }
}
