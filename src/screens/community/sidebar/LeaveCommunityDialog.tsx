import { useId, useRef } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { computeMaxRank } from '../../../../shared/communities/masks.ts'
import type { CommunityRecord, RosterMember } from '../../../../shared/frames/index.ts'
import { useRoster } from '../../../domains/communities/index.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { Modal } from '../../../ground/ui/overlay/index.ts'

const NEW_INVITE = "You'll need a new invite to rejoin."

interface LeaveProps {
  community: CommunityRecord
  selfId: string
  onLeave(): void
  onClose(): void
}

/** Its words follow the roster, which may come while it is open. */
export function LeaveCommunityDialog({ community, selfId, onLeave, onClose }: LeaveProps) {
  const roster = useRoster(community.id)
  const members = roster && Object.values(roster)
  const dissolves = members !== undefined && members.length <= 1
  const cancel = useRef<HTMLButtonElement>(null)
  const bodyId = useId()

  function confirm() {
    onClose()
    onLeave()
  }

  return (
    <Modal
      className="confirm-modal"
      title={`Leave ${isolate(community.name)}?`}
      ariaLabel={`Leave ${community.name}`}
      ariaDescribedBy={bodyId}
      initialFocusRef={cancel}
      onClose={onClose}
    >
      <p className="body" id={bodyId}>
        {dissolves ? (
          <>
            You're the only member. Leaving will <b>permanently delete</b> <bdi>{community.name}</bdi> and all its
            channels, messages and roles. This can't be undone.
          </>
        ) : (
          <>
            {selfId === community.ownerId && <Handover community={community} members={members} />} {NEW_INVITE}
          </>
        )}
      </p>
      <footer>
        <Button ref={cancel} type="button" variant="ghost" onClick={onClose}>
          Cancel
        </Button>
        <Button type="button" variant="danger" onClick={confirm}>
          {dissolves ? 'Delete community' : 'Leave community'}
        </Button>
      </footer>
    </Modal>
  )
}

function Handover({ community, members }: { community: CommunityRecord; members?: readonly RosterMember[] }) {
  if (!members) {
    return "You're the owner — leaving may transfer ownership or, if you're the last member, delete the community."
  }
  return (
    <>
      You're the owner. Leaving will transfer ownership to{' '}
      <b dir="auto">{heirOf(community, members)?.displayName ?? 'the most senior remaining member'}</b>.
    </>
  )
}

/** None when several share the highest rank: the server then chooses. */
function heirOf({ ownerId, roles }: CommunityRecord, members: readonly RosterMember[]): RosterMember | undefined {
  const [first, second] = members
    .filter(({ userId }) => userId !== ownerId)
    .map((member) => ({ member, rank: computeMaxRank({ isOwner: false, roles, assignedRoleIds: member.roleIds }) }))
    .sort((a, b) => b.rank - a.rank)
  return first?.rank === second?.rank ? undefined : first?.member
}
