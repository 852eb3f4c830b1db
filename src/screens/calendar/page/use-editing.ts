// Editing another member's calendar.
import { useState } from 'react'
import { isCompanyCommunity } from '../../../../shared/communities/kinds.ts'
import type { CommunityRecord, RosterMember } from '../../../../shared/frames/index.ts'
import { timeAbility } from '../../../../shared/time/abilities.ts'
import { type Roster, useCommunitiesApi } from '../../../domains/communities/index.ts'
import { useMemberCalendar, useTimeActor } from '../../../domains/time/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import type { CalendarFocus } from '../frame/focus.ts'
import type { Panel } from './use-panel.ts'
import type { Views } from './use-views.ts'

interface EditingOptions {
  community: CommunityRecord
  selfId: string
  roster: Roster | undefined
  views: Views
  panel: Panel
  focus: CalendarFocus
}

export function useEditing({ community, selfId, roster, views, panel, focus }: EditingOptions) {
  // Only the id is kept. The member is looked up in the roster on each draw, so a change of name
  // or rights shows without copying it here.
  const [editingId, setEditingId] = useState<string | null>(null)
  const [starts, setStarts] = useState(0)
  const { actor, subjectOf } = useTimeActor(community, selfId)
  // Until both the permissions and the roster are there, a member who can't be edited may just not
  // have loaded yet.
  const rightsKnown = useCommunitiesApi((api) => community.id in api.communityPerms) && roster !== undefined
  const context = { isCompany: isCompanyCommunity(community.kind) }
  // One's own calendar is never edited this way, whatever one's rights are.
  const canEdit = (member: RosterMember) =>
    member.userId !== selfId && timeAbility('setSchedule', actor, subjectOf(member), context).state === 'enabled'

  const named = roster?.[editingId ?? '']
  const member = named && canEdit(named) ? named : undefined
  const cal = useMemberCalendar(community, member?.userId, views.paging.days, views.paging.now)
  // Ends the editing when the member has left or the right to edit them is gone, but not while
  // either is still loading. The state is set during the draw, so React draws again before
  // anything of it is shown; the id is null by then, which keeps this from repeating.
  if (editingId && rightsKnown && !member) {
    setEditingId(null)
    views.stayAfterEditing()
  }

  const begin = useStable((userId: string) => {
    focus.forget()
    // True only when coming from one's own calendar. Going straight from one member to another
    // passes false, so the views can tell a first start from a change of person.
    views.showForEditing(editingId === null)
    setEditingId(userId)
    setStarts((count) => count + 1)
  })
  // Leaves by the person's wish: the views return from editing and the focus goes to the body, as
  // the bar that held the Done button disappears. The forced end above uses stayAfterEditing and
  // leaves the focus alone.
  const finish = useStable(() => {
    setEditingId(null)
    views.returnFromEditing()
    focus.toBody()
  })

  return {
    ...{ rightsKnown, canEdit },
    current: member && cal ? { member, cal } : undefined,
    /** Grows with every start: the editing bar then takes the focus. */
    starts,
    /** For what shows the person's own time: beside someone else's calendar it would pass for theirs. */
    end: useStable(() => void (editingId && finish())),
    start: useStable((userId: string) => panel.request(null, null, () => begin(userId))),
    // A member's day and the corrections belong to the person being edited, so with either of them
    // open the panel is asked to go first, and the editing ends in the callback. Other pages don't
    // stand in the way, and it ends at once.
    stop() {
      if (panel.target?.kind !== 'memberDay' && panel.target?.kind !== 'corrections') return finish()
      panel.request(null, null, () => {
        focus.forget()
        finish()
      })
    },
  }
}
