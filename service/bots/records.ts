import type { BotCommand, OwnBotRecord } from '../../shared/frames/index.ts'
import type { Frozen } from '../store/frozen.ts'
import { groupIndex } from '../store/indexes.ts'
import { storedTable } from '../store/table.ts'

export type Bot = Frozen<{
  /** A UUID, as install links need it. */
  id: string
  ownerId: string
  name: string
  description?: string
  avatarUrl?: string
  tokenHash: string
  commands: BotCommand[]
  createdAt: number
  lastUsedAt?: number
}>

export const bots = storedTable<Bot>('bots')
export const botsOf = groupIndex(bots, (bot) => bot.ownerId)

export const ownBotRecord = ({ id, name, createdAt, lastUsedAt }: Bot): OwnBotRecord => ({
  id,
  name,
  createdAt,
  lastUsedAt,
})
