import { render } from '@testing-library/react'
import type { ReactNode } from 'react'
import { communityOf } from '../../../shared/communities/test-records.ts'
import type { RosterMember } from '../../../shared/frames/index.ts'
import { playDomains } from '../../app/test-domains.tsx'
import { useCommunitiesApi } from '../../domains/communities/index.ts'
import { ConfirmProvider } from '../../ground/ui/feedback/index.ts'
import type { CommunityScreenProps } from './host-props.ts'

type Draw = (props: CommunityScreenProps) => ReactNode
type Fields = Parameters<typeof communityOf>[1]

const self = { id: 'me', username: 'Me#0001', displayName: 'Me' }

export const allowed = (community: number, channels = {}) => ({ myPerms: { community, channels } })

function Screen({ draw }: { draw: Draw }) {
  const community = useCommunitiesApi((api) => api.communities.yard)
  return community && draw({ community, self, channel: community.channels[0] ?? null, calendarOpen: false, call: null })
}

/** Draws a screen of the community "yard", open at its first channel, over the real slices. */
export function openYard(draw: Draw, initial: Fields) {
  const played = playDomains()
  const change = (fields: Fields) =>
    played.hear({ type: 'community-upsert', community: communityOf('yard', { ...initial, ...fields }) })
  const roster = (...members: RosterMember[]) => played.hear({ type: 'community-roster', communityId: 'yard', members })

  change({})
  render(
    <ConfirmProvider>
      <Screen draw={draw} />
    </ConfirmProvider>,
    { wrapper: played.wrapper },
  )
  played.takeSent()
  return { ...played, change, roster }
}
