import { useMemo, useRef } from 'react'
import type { GroupMember } from '../../../domains/groups/index.ts'
import type { MessageSender } from '../../../widgets/messages/index.ts'

const senderOf = ({ userId, displayName, discriminator, avatarAccent, avatarUrl }: GroupMember): MessageSender => ({
  userId,
  displayName,
  discriminator,
  avatarAccent,
  avatarUrl,
})

/** Only what rows show of the members, and the same list until that changes: presence redraws no row. */
function useSenders(members: readonly GroupMember[]): MessageSender[] {
  const kept = useRef<MessageSender[]>([])
  return useMemo(() => {
    const senders = members.map(senderOf)
    if (JSON.stringify(senders) !== JSON.stringify(kept.current)) kept.current = senders
    return kept.current
  }, [members])
}

export type People = ReturnType<typeof usePeople>

/** The members as the rows and the composer know them. */
export function usePeople(members: readonly GroupMember[], selfId: string) {
  const senders = useSenders(members)
  return useMemo(() => {
    const byId = new Map(senders.map((sender) => [sender.userId, sender]))
    return {
      byId,
      resolveAuthor: (userId: string) => ({ name: byId.get(userId)?.displayName ?? 'Former member', isBot: false }),
      mentionCandidates: senders
        .filter(({ userId }) => userId !== selfId)
        .map(({ userId, displayName: name, avatarAccent, avatarUrl }) => ({ userId, name, avatarAccent, avatarUrl })),
    }
  }, [senders, selfId])
}
