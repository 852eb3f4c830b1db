import { useEffect, useRef } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { CommunitiesContext } from '../../../domains/communities/index.ts'
import { FriendsContext } from '../../../domains/friends/index.ts'
import { GroupsContext } from '../../../domains/groups/index.ts'
import { useDomain } from '../../../ground/gateway/slice.ts'
import { useDismissToasts, useToast } from '../../../ground/ui/feedback/index.ts'
import { buildForwardDestinations } from '../../forwarding/index.ts'

const KEPT_TOAST = 'recording-kept'
const CLOSED = "you can't write in that conversation any more"

interface Thread {
  conversationRef: string
  selfId: string
}

/** News of what the person wanted to send. Its thread may have left the screen by then, and "Send" be another one's. */
export function useThreadNews(thread: Thread) {
  const toast = useToast()
  const dismiss = useDismissToasts()
  const nameOf = useWritableName(thread)
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
      dismiss([KEPT_TOAST])
    }
  }, [dismiss])

  return {
    recordingKept() {
      if (isShown.current) return toast('Recording kept — press Send to send it.', 'info', { key: KEPT_TOAST })
      const name = nameOf()
      if (name) toast(`Recording kept in your draft to ${name}.`, 'info')
      else toast(`Recording not sent — ${CLOSED}.`, 'warn')
    },
    notSent(why: string, kind: 'warn' | 'error' = 'error') {
      if (isShown.current) return toast(why, kind)
      const name = nameOf()
      toast(name ? `Not sent to ${name}. ${why}` : `Not sent — ${CLOSED}.`, kind)
    },
  }
}

/** The name of the conversation, as long as the person may write there. */
function useWritableName({ conversationRef, selfId }: Thread) {
  const [friends, groups] = [useDomain(FriendsContext), useDomain(GroupsContext)]
  const communities = useDomain(CommunitiesContext)
  return () => {
    const writable = buildForwardDestinations({
      friends: friends.get().friends,
      groups: Object.values(groups.get().groups),
      communities: Object.values(communities.get().communities),
      selfId,
    })
    const place = writable.find(({ ref }) => ref === conversationRef)
    return place && `${place.kind === 'channel' ? '#' : ''}${isolate(place.name)}`
  }
}
