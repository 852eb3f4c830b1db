import { botDisplayLabel } from '../../domains/commands/index.ts'
import type { ThreadAuthor } from './types.ts'

export const needsBotMark = ({ isBot, nameSaysBot }: ThreadAuthor): boolean => isBot && !nameSaysBot

/** For plain text, where no chip can stand beside the name. */
export const authorLabel = (author: ThreadAuthor): string =>
  needsBotMark(author) ? botDisplayLabel(author.name) : author.name
