import UserPlus from 'lucide-react/icons/user-plus'
import { isolate } from '../../../../shared/bidi.ts'
import type { GroupMember } from '../../../domains/groups/index.ts'
import { Banner } from '../../../ground/ui/controls/index.ts'
import { StripButton } from '../frame/Strip.tsx'

/** It stays until the person knows. */
export function NewMembers({ newMembers, onKnown }: { newMembers: readonly GroupMember[]; onKnown(): void }) {
  if (newMembers.length === 0) return null
  const names = newMembers.map(({ displayName }) => isolate(displayName)).join(', ')
  return (
    <Banner icon={UserPlus} actions={<StripButton onClick={onKnown}>OK</StripButton>}>
      {`${names} joined this group and can read all of it.`}
    </Banner>
  )
}
