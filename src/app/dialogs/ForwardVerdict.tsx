import { useEffect } from 'react'
import { isolate } from '../../../shared/bidi.ts'
import { useCommunitiesApi } from '../../domains/communities/index.ts'
import { useDmsApi } from '../../domains/dms/index.ts'
import { useFriendsApi } from '../../domains/friends/index.ts'
import { useGroupsApi } from '../../domains/groups/index.ts'
import { findPending, isSent } from '../../ground/chat/pending.ts'
import { dmFailureLabel } from '../../ground/chat/send-failures.ts'
import { useConnectionApi } from '../../ground/gateway/connection-context.ts'
import { useStable } from '../../ground/state/latest.ts'
import { useToast } from '../../ground/ui/feedback/index.ts'
import type { ForwardDestination } from '../../widgets/forwarding/index.ts'

/** A forward that has been handed to its conversation, where it waits as a row until the server answers. */
export interface PostedForward {
  dest: ForwardDestination
  /** Its waiting row. None with a server that confirms no sends. */
  nonce?: string
  /** The toast for its success. */
  doneText: string
}

/** Draws nothing. Says that a forward waits, arrived or was refused: its destination is rarely on the screen. */
export function ForwardVerdict({ posted, onTold }: { posted: PostedForward; onTold(): void }) {
  const toast = useToast()
  const { at, text } = useStanding(posted)

  const tell = useStable(() => {
    toast(text, at === 'refused' ? 'error' : 'info', { key: `forward:${posted.nonce}:${text}`, ofAccount: true })
    if (at !== 'waiting') onTold()
  })
  useEffect(() => {
    if (at !== 'sending') tell()
  }, [at, tell])
  return null
}

function useStanding({ dest, nonce, doneText }: PostedForward) {
  const row = useWaitingRow(dest, nonce)
  const reachable = useReachable(dest)
  const online = useConnectionApi((api) => api.authed)
  const name = isolate(dest.name)
  const refused = (why: string) => ({ at: 'refused', text: `Not forwarded to ${name}. ${why}` }) as const

  if (row?.failed) return refused(dmFailureLabel(row.failed))
  // A row also goes when its conversation does.
  if (!row && !reachable) return refused('That conversation is no longer available.')
  const arrived = row ? isSent(row) : nonce !== undefined || online
  if (arrived) return { at: 'arrived', text: doneText } as const
  if (online && !row?.slow) return { at: 'sending', text: '' } as const
  return { at: 'waiting', text: `Your forward to ${name} is waiting for the connection.` } as const
}

function useWaitingRow({ kind, id }: ForwardDestination, nonce: string | undefined) {
  return {
    dm: useDmsApi((api) => findPending(api.pendingDms, id, nonce)),
    group: useGroupsApi((api) => findPending(api.pendingGroupSends, id, nonce)),
    channel: useCommunitiesApi((api) => findPending(api.pendingChannelSends, id, nonce)),
  }[kind]
}

function useReachable({ kind, id, communityId = '' }: ForwardDestination): boolean {
  return {
    dm: useFriendsApi(({ friends }) => friends.some(({ userId }) => userId === id)),
    group: useGroupsApi(({ groups }) => groups[id] !== undefined),
    channel: useCommunitiesApi(
      ({ communities }) => communities[communityId]?.channels.some((channel) => channel.id === id) === true,
    ),
  }[kind]
}
