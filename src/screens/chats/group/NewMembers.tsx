import UserPlus from 'lucide-react/icons/user-plus'
import { useEffect, useReducer } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import type { GroupRecord } from '../../../domains/groups/index.ts'
import { loadKnownMembers, saveKnownMembers } from '../../../ground/prefs/index.ts'
import { Banner } from '../../../ground/ui/controls/index.ts'
import { StripButton } from '../frame/Strip.tsx'

/** Any member may add others, who then read what was written before. It stays until the person knows. */
export function NewMembers({ group: { id, members } }: { group: GroupRecord }) {
  const [, redraw] = useReducer((draws: number) => draws + 1, 0)
  const known = loadKnownMembers()[id]
  const added = known ? members.filter(({ userId }) => !known.includes(userId)) : []

  useEffect(() => {
    const ids = members.map(({ userId }) => userId)
    const held = loadKnownMembers()[id]
    const still = held?.filter((userId) => ids.includes(userId)) // who comes back is new again
    if (still?.length !== held?.length || !held) saveKnownMembers(id, still ?? ids)
  }, [id, members])

  if (added.length === 0) return null
  function acknowledge() {
    saveKnownMembers(
      id,
      members.map(({ userId }) => userId),
    )
    redraw()
  }
  return (
    <Banner icon={UserPlus} actions={<StripButton onClick={acknowledge}>OK</StripButton>}>
      {`${added.map(({ displayName }) => isolate(displayName)).join(', ')} joined this group and can read all of it.`}
    </Banner>
  )
}
