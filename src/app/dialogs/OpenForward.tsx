/*
 * Connects the forward dialog to the domains. Friends, groups and communities become the list of
 * destinations; useForwardSend runs the send and posts through usePost, which picks the domain by
 * the destination's kind. After a send, the new waiting row's nonce is read from that domain and
 * handed to onPosted, so that the outcome can be followed once this dialog is gone.
 */
import { useMemo } from 'react'
import { isolate } from '../../../shared/bidi.ts'
import { CommunitiesContext, useCommunitiesApi } from '../../domains/communities/index.ts'
import { DmsContext, useDmsApi } from '../../domains/dms/index.ts'
import { useFriendsApi } from '../../domains/friends/index.ts'
import { GroupsContext, useGroupsApi } from '../../domains/groups/index.ts'
import { useMediaClient } from '../../domains/media/index.ts'
import { useSecretDmsApi } from '../../domains/secret/index.ts'
import { useConnectionApi } from '../../ground/gateway/connection-context.ts'
import { useDomain } from '../../ground/gateway/slice.ts'
import { pick } from '../../ground/state/source.ts'
import { useToast } from '../../ground/ui/feedback/index.ts'
import {
  buildForwardDestinations,
  type ForwardDestination,
  type ForwardExtras,
  ForwardMessageModal,
  type ForwardTarget,
  forwardOutRefusal,
  useForwardSend,
} from '../../widgets/forwarding/index.ts'
import { droppedAttachmentsLabel } from '../../widgets/messages/index.ts'
import type { PostedForward } from './ForwardVerdict.tsx'

interface OpenForwardProps {
  target: ForwardTarget
  selfId: string
  carries: boolean
  onPosted(posted: PostedForward): void
  onClose(): void
}

export function OpenForward({ target, selfId, carries, onPosted, onClose }: OpenForwardProps) {
  const newestNonceAt = useNewestNonce()
  const destinations = useDestinations(selfId)
  const forward = useForwardSend({
    target,
    carries,
    media: useMediaClient(),
    features: useConnectionApi((api) => api.features),
    post: usePost(target),
    // Must read the nonce right away: a later send to the same conversation would add a newer row,
    // and the verdict would follow the wrong one.
    onSent(dest, dropped) {
      // With nothing dropped the text is just "Forwarded to Kit"; otherwise the loss follows after
      // a dash.
      const loss = dropped > 0 ? ` — ${droppedAttachmentsLabel(dropped)}` : ''
      onPosted({ dest, nonce: newestNonceAt(dest), doneText: `Forwarded to ${isolate(dest.name)}${loss}` })
      onClose()
    },
  })

  return (
    <ForwardMessageModal
      target={target}
      destinations={destinations}
      carriesMedia={carries}
      sending={forward.state}
      onConfirm={forward.send}
      onRetry={forward.retry}
      onSendWithout={forward.sendWithout}
      onCancel={onClose}
    />
  )
}

function useDestinations(selfId: string): ForwardDestination[] {
  const friends = useFriendsApi((api) => api.friends)
  const groups = useGroupsApi((api) => api.groups)
  const communities = useCommunitiesApi((api) => api.communities)
  // Rebuilt only when one of its four sources changes, not when the state of the send does.
  return useMemo(
    () =>
      buildForwardDestinations({
        friends,
        groups: Object.values(groups),
        communities: Object.values(communities),
        selfId,
      }),
    [friends, groups, communities, selfId],
  )
}

/** Right after a send, the last waiting row of its conversation is that send's. */
function useNewestNonce() {
  // Takes the domains themselves rather than rendered values. The row is added after the last
  // render, so a value captured there would lack it; get() reads at the time of the call.
  const dms = useDomain(DmsContext)
  const groups = useDomain(GroupsContext)
  const communities = useDomain(CommunitiesContext)
  return ({ kind, id }: ForwardDestination) => {
    const rows = {
      dm: dms.get().pendingDms,
      group: groups.get().pendingGroupSends,
      channel: communities.get().pendingChannelSends,
    }
    // Undefined when the conversation has no waiting rows. ForwardVerdict then counts the forward
    // as arrived as soon as the connection is up.
    return rows[kind][id]?.at(-1)?.nonce
  }
}

/** Posts through the destination's domain, or says in a toast why not. */
function usePost({ ref, body, plainCopy }: ForwardTarget) {
  const toast = useToast()
  const friends = useFriendsApi((api) => api.friends)
  const controller = useSecretDmsApi((api) => api.controller)
  const sendDm = useDmsApi((api) => api.sendDm)
  const sendGroupMessage = useGroupsApi((api) => api.sendGroupMessage)
  const { communities, sendChannelMessage } = useCommunitiesApi(pick('communities', 'sendChannelMessage'))
  const nameOf = (id: string) => friends.find(({ userId }) => userId === id)?.displayName

  return ({ kind, id }: ForwardDestination, forwardExtras: ForwardExtras): boolean => {
    // Asked at the moment of posting and before the kind is looked at, so a refusal stops direct
    // messages, groups and channels alike.
    const refusal = forwardOutRefusal(ref, controller, nameOf)
    if (refusal) {
      toast(refusal, 'error')
      return false
    }
    // A plain copy goes out as its body alone, whatever extras were prepared.
    const extras = plainCopy ? undefined : forwardExtras
    if (kind !== 'channel') {
      const send = kind === 'dm' ? sendDm : sendGroupMessage
      send(id, body, extras)
      return true
    }
    // Searched again by channel id when posting, because the channel may have gone since it was
    // chosen.
    const community = Object.values(communities).find(({ channels }) => channels.some((channel) => channel.id === id))
    if (community) sendChannelMessage(community.id, id, body, extras)
    else toast("Couldn't forward — that channel is no longer available")
    // False means that nothing was posted.
    return community !== undefined
  }
}
