import UserPlus from 'lucide-react/icons/user-plus'
import { useEffect, useReducer, useRef } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import type { GroupRecord } from '../../../domains/groups/index.ts'
import { loadKnownMembers, saveKnownMembers } from '../../../ground/prefs/index.ts'
import { Banner } from '../../../ground/ui/controls/index.ts'
import { StripButton } from '../frame/Strip.tsx'

const idsOf = ({ members }: GroupRecord) => members.map(({ userId }) => userId)

/** Any member may add others, who then read what was written before. It stays until the person knows. Keyed by the group. */
export function NewMembers({ group }: { group: GroupRecord }) {
  const [, redraw] = useReducer((draws: number) => draws + 1, 0)
  const before = useRef<readonly string[]>([])
  const known = loadKnownMembers()[group.id]
  const added = known ? group.members.filter(({ userId }) => !known.includes(userId)) : []

  useEffect(() => {
    const [ids, held] = [idsOf(group), loadKnownMembers()[group.id]]
    const gone = new Set(before.current.filter((userId) => !ids.includes(userId))) // who comes back is new again
    const still = held?.filter((userId) => !gone.has(userId)) ?? ids
    if (still.length !== held?.length) saveKnownMembers(group.id, still)
    before.current = ids
  }, [group])

  if (added.length === 0) return null
  function acknowledge() {
    saveKnownMembers(group.id, idsOf(group))
    redraw()
  }
  return (
    <Banner icon={UserPlus} actions={<StripButton onClick={acknowledge}>OK</StripButton>}>
      {`${added.map(({ displayName }) => isolate(displayName)).join(', ')} joined this group and can read all of it.`}
    </Banner>
  )
}
