// The people and bots of a community, as a channel names them.
import { useMemo } from 'react'
import { botActsInChannel } from '../../../../shared/communities/masks.ts'
import type { ChannelRecord, CommunityRecord } from '../../../../shared/frames/index.ts'
import {
  botDisplayLabel,
  type People,
  type Person,
  TYPING_BOT_PREFIX,
  useBotPeople,
  usePeople,
} from '../../../domains/communities/index.ts'
import type { ByKey } from '../../../ground/state/records.ts'
import type { MentionCandidate } from '../../../widgets/composer/index.ts'
import type { ResolveAuthor } from '../../../widgets/messages/index.ts'
import { typingLabel, unresolvedAuthor } from '../../../widgets/thread/index.ts'

export interface Authors {
  /** Absent until the roster has come. */
  people?: People
  bots: People
  resolveAuthor: ResolveAuthor
}

/** Changes only with someone's name or face, or when someone joins or leaves: every row then redraws. */
export function useAuthors(community: CommunityRecord, selfId: string, selfName: string): Authors {
  const people = usePeople(community.id)
  const bots = useBotPeople(community)
  return useMemo(() => {
    const resolveAuthor: ResolveAuthor = (id, kind) => {
      const known = bots.get(id) ?? people?.get(id)
      if (known) return { name: known.displayName, isBot: bots.has(id) }
      if (id === selfId) return { name: selfName, isBot: false }
      // Without the roster, nobody is known to have left.
      return unresolvedAuthor(kind, people ? 'Former member' : 'Someone')
    }
    return { people, bots, resolveAuthor }
  }, [people, bots, selfId, selfName])
}

function typingPrincipal(key: string, { people, bots }: Authors): string {
  if (!key.startsWith(TYPING_BOT_PREFIX)) return people?.get(key)?.displayName ?? 'Someone'
  const bot = bots.get(key.slice(TYPING_BOT_PREFIX.length))
  return bot ? botDisplayLabel(bot.displayName) : 'Someone'
}

export const channelTypingLabel = (typing: ByKey<boolean>, authors: Authors, selfId: string): string =>
  typingLabel(
    Object.keys(typing)
      .filter((key) => typing[key] && key !== selfId)
      .map((key) => typingPrincipal(key, authors)),
  )

const candidateOf = ({ userId, displayName, avatarAccent, avatarUrl }: Person): MentionCandidate => ({
  userId,
  name: displayName,
  avatarAccent,
  avatarUrl,
})

/** The other members, then the bots that read this channel. */
export function mentionCandidatesIn(
  channel: ChannelRecord,
  people: People | undefined,
  bots: CommunityRecord['bots'],
  selfId: string,
): MentionCandidate[] {
  const members = [...(people?.values() ?? [])].filter(({ userId }) => userId !== selfId).map(candidateOf)
  const acting = (bots ?? []).filter((bot) => botActsInChannel(bot, channel))
  return members.concat(
    acting.map(({ botId, name, avatarAccent, avatarUrl }) => ({
      userId: botId,
      name,
      kind: 'bot',
      avatarAccent,
      avatarUrl,
    })),
  )
}
