import { useEffect, useRef } from 'react'
import { CommunitiesContext } from '../../domains/communities/index.ts'
import { DmsContext } from '../../domains/dms/index.ts'
import { GroupsContext } from '../../domains/groups/index.ts'
import { findMessage } from '../../ground/chat/message-changes.ts'
import { useDomain } from '../../ground/gateway/slice.ts'
import { UNREAD_MS } from '../../ground/ui/controls/index.ts'
import { useDismissToasts, useToast } from '../../ground/ui/feedback/index.ts'
import { useForwardMessage } from './ForwardProvider.tsx'
import type { ForwardTarget } from './types.ts'

const EDITED_TOAST = 'forward-edited'
const EDITED_TEXT = 'Not forwarded yet — the message was edited meanwhile. Read it again, then choose.'

/**
 * The server forwards a message as it reads by then. Returns whether that is what the person sees; if not, they are shown
 * it, and nothing goes before they choose again.
 */
export function useSeenVersion(target: ForwardTarget): () => boolean {
  const [dms, groups, communities] = [useDomain(DmsContext), useDomain(GroupsContext), useDomain(CommunitiesContext)]
  const forwarding = useForwardMessage()
  const toast = useToast()
  const dismiss = useDismissToasts()
  const changedAt = useRef(Number.NEGATIVE_INFINITY)
  useEffect(() => () => dismiss([EDITED_TOAST]), [dismiss])

  function newest() {
    const id = target.ref.slice(target.ref.indexOf(':') + 1)
    const threads = [dms.get().dms[id], groups.get().groupMessages[id], communities.get().channelMessages[id]]
    return threads.flatMap((messages) => findMessage(messages, target.messageId) ?? [])[0]
  }

  return () => {
    if (performance.now() - changedAt.current < UNREAD_MS) return false // the second half of a double click
    const message = newest()
    if (!message || message.editedAt === target.editedAt) return true
    const { body, editedAt, attachments = [] } = message
    forwarding?.open({ ...target, body, editedAt, attachments })
    changedAt.current = performance.now()
    toast(EDITED_TEXT, 'warn', { key: EDITED_TOAST })
    return false
  }
}
