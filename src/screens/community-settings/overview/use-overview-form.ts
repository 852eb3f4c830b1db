import { useEffect, useState } from 'react'
import { systemClock } from '../../../../shared/clock.ts'
import { type CommunityRecord, changedFields, useCommunitiesApi } from '../../../domains/communities/index.ts'
import { pick } from '../../../ground/state/source.ts'
import { draftOf, nameIn, type OverviewDraft, pendingChanges, settable, withPutBack } from './draft.ts'

const SAVED_MARK_MS = 2500

/**
 * A field that changes on the server takes the new value; the others stay as typed. The echo of an own save is no change:
 * the person may have typed on since, or saved again. `coming` returns the server's values with own saves laid over them.
 */
function useFollowingDraft(live: OverviewDraft, coming: () => OverviewDraft) {
  const [draft, setDraft] = useState(coming)
  const [known, setKnown] = useState({ live, coming: draft })
  const moved = changedFields(known.live, live)
  if (Object.keys(moved).length > 0) {
    const next = Object.entries(coming()).filter(([field]) => field in moved)
    const news = changedFields(known.coming, { ...known.coming, ...Object.fromEntries(next) })
    setKnown({ live, coming: { ...known.coming, ...news } })
    setDraft({ ...draft, ...news })
  }
  return { typed: draft, setTyped: setDraft, noteSaved: (saved: OverviewDraft) => setKnown({ live, coming: saved }) }
}

export function useOverviewForm(community: CommunityRecord, isOwner: boolean) {
  const { updateCommunity, expected, withdraw } = useCommunitiesApi(pick('updateCommunity', 'expected', 'withdraw'))
  const update = { type: 'community-update', communityId: community.id } as const
  const live = draftOf(community)
  const withOwnChanges = () => ({ ...community, ...expected({ ...settable(community), ...update }) })
  const { typed, setTyped, noteSaved } = useFollowingDraft(live, () => draftOf(withOwnChanges()))
  const draft = isOwner ? typed : { ...typed, retentionDays: live.retentionDays }
  const changes = pendingChanges(draft, community)

  const [saved, setSaved] = useState(false)
  useEffect(() => (saved ? systemClock.after(SAVED_MARK_MS, () => setSaved(false)) : undefined), [saved])

  function edit(fields: Partial<OverviewDraft>) {
    const next = { ...typed, ...fields }
    setTyped(next)
    setSaved(false) // taking back a refused change must not read "Saved"
    const coming = withOwnChanges()
    const left = withPutBack(draftOf(coming), live, next)
    for (const { patch } of pendingChanges(left, coming)) withdraw({ ...update, ...patch })
  }
  function save() {
    for (const { patch } of changes) updateCommunity(community.id, patch)
    noteSaved({ ...draft, name: nameIn(draft, community) })
    setSaved(true)
  }
  return { community, draft, changes, saved, edit, save, discard: () => edit(live) }
}
