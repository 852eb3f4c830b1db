import { useEffect, useLayoutEffect, useMemo } from 'react'
import { useCommunitiesApi } from '../../domains/communities/index.ts'
import { useDmsApi } from '../../domains/dms/index.ts'
import { useFriendsApi } from '../../domains/friends/index.ts'
import { useGroupsApi } from '../../domains/groups/index.ts'
import { useMediaClient } from '../../domains/media/index.ts'
import { useSecretDmsApi } from '../../domains/secret/index.ts'
import { useConnectionApi } from '../../ground/gateway/connection-context.ts'
import { useToast } from '../../ground/ui/feedback/index.ts'
import { LazyIsland } from '../../ground/ui/panes/index.ts'
import {
  buildForwardDestinations,
  type ForwardDestination,
  type ForwardExtras,
  ForwardMessageModal,
  type ForwardTarget,
  forwardOutRefusal,
  useForwardSend,
  useForwardTarget,
} from '../../widgets/forwarding/index.ts'
import { droppedAttachmentsLabel } from '../../widgets/messages/index.ts'

/** Tells the messages whether they can be forwarded, and draws the dialog while one is held. */
export function ForwardOverlay({ selfId }: { selfId: string }) {
  const { target, closeForward, setSupported } = useForwardTarget()
  const { features } = useConnectionApi()
  const media = useMediaClient()
  const forwarding = features.forwarding === true && ForwardMessageModal !== null
  const carries = features.forwardMedia === true && media !== null

  useEffect(() => setSupported({ forwarding, media: carries }), [forwarding, carries, setSupported])
  // This ends with its account, and the next person must not see the last one's message.
  useLayoutEffect(() => closeForward, [closeForward])

  return target && <OpenForward target={target} selfId={selfId} carries={carries} onClose={closeForward} />
}

interface OpenForwardProps {
  target: ForwardTarget
  selfId: string
  carries: boolean
  onClose(): void
}

function OpenForward({ target, selfId, carries, onClose }: OpenForwardProps) {
  const toast = useToast()
  const destinations = useDestinations(selfId)
  const forward = useForwardSend({
    target,
    carries,
    media: useMediaClient(),
    features: useConnectionApi().features,
    post: usePost(target),
    onSent({ name }, dropped) {
      toast(dropped > 0 ? `Forwarded to ${name} — ${droppedAttachmentsLabel(dropped)}` : `Forwarded to ${name}`)
      onClose()
    },
  })

  if (!ForwardMessageModal) return null
  return (
    <LazyIsland onFail={onClose}>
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
    </LazyIsland>
  )
}

function useDestinations(selfId: string): ForwardDestination[] {
  const { friends } = useFriendsApi()
  const { groups } = useGroupsApi()
  const { communities } = useCommunitiesApi()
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

/** Posts through the destination's domain, or says in a toast why not. */
function usePost({ ref, body, plainCopy }: ForwardTarget) {
  const toast = useToast()
  const { friends } = useFriendsApi()
  const { controller } = useSecretDmsApi()
  const { sendDm } = useDmsApi()
  const { sendGroupMessage } = useGroupsApi()
  const { communities, sendChannelMessage } = useCommunitiesApi()
  const nameOf = (id: string) => friends.find(({ userId }) => userId === id)?.displayName

  return ({ kind, id }: ForwardDestination, forwardExtras: ForwardExtras): boolean => {
    const refusal = forwardOutRefusal(ref, controller, nameOf)
    if (refusal) {
      toast(refusal, 'error')
      return false
    }
    const extras = plainCopy ? undefined : forwardExtras
    if (kind !== 'channel') {
      const send = kind === 'dm' ? sendDm : sendGroupMessage
      send(id, body, extras)
      return true
    }
    const community = Object.values(communities).find(({ channels }) => channels.some((channel) => channel.id === id))
    if (community) sendChannelMessage(community.id, id, body, extras)
    else toast("Couldn't forward — that channel is no longer available")
    return community !== undefined
  }
}
