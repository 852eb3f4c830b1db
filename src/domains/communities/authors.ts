import { isolate } from '../../../shared/bidi.ts'
import type { ChatMessage, CommunityRecord } from '../../../shared/frames/index.ts'
import type { Roster } from './types.ts'

const DELETED_BOT_LABEL = 'Deleted bot'
export const TYPING_BOT_PREFIX = 'bot:'

export const botDisplayLabel = (botName: string): string => `${isolate(botName)} (bot)`

export const typingKeyFor = (id: string, kind?: 'user' | 'bot'): string =>
  kind === 'bot' ? `${TYPING_BOT_PREFIX}${id}` : id

export function channelAuthorName(
  { fromUserId, fromKind }: Pick<ChatMessage, 'fromUserId' | 'fromKind'>,
  community: CommunityRecord,
  roster: Roster | undefined,
): string {
  if (fromKind !== 'bot') return roster?.[fromUserId]?.displayName ?? 'Someone'
  const bot = community.bots?.find(({ botId }) => botId === fromUserId)
  return bot ? botDisplayLabel(bot.name) : DELETED_BOT_LABEL
}
