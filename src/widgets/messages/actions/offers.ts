/*
 * Works out what can be done with a message row, and the text that copying it yields. Each
 * permission ends as a callback already bound to the row's message, or as `undefined`, so a view
 * need only test whether it is there. `offersOf` answers at once from the row's facts;
 * `copyTextOf` is asynchronous, as it may have to fetch the rest of a long body first.
 */
import { authorWithAi } from '../../../../shared/ai.ts'
import { isolate } from '../../../../shared/bidi.ts'
import { bodyCopyText, prepareBody, truncatedCopyText } from '../../../domains/markup/index.ts'
import type { CopyText } from '../../../ground/ui/controls/index.ts'
import type { ForwardTarget, useForwardMessage } from '../../forwarding/index.ts'
import { isEditable, type Row } from '../row/facts.ts'
import type { LongBody } from '../row/use-long-body.ts'

/** What can be done with one row. An absent callback isn't offered. */
export interface Offers {
  /** Whether the person has reacted with exactly this emoji. */
  isMine(emoji: string): boolean
  /** Adds the reaction, or takes it back. */
  onReact?(emoji: string): void
  onReply?(): void
  onForward?(): void
  onCopy?(): void
  onPin?(): void
  pinned: boolean
  onEdit?(): void
  onDelete?(): void
  /**
   * Merely the opposite of `mine`: it's true also where nothing may be deleted, so it means
   * something only beside an `onDelete`.
   */
  deleteIsModerator: boolean
  onBanAuthor?(): void
  onStopAi?(): void
  stopAiLabel: string
  note?: string
}

interface RowMeans {
  forwarding: ReturnType<typeof useForwardMessage>
  copy(): void
  openEdit(): void
}

const aiStopLabel = (senderName: string) => `Stop AI messages from ${isolate(senderName)}`

/**
 * Any falsy `offered` withdraws the action, so the 0 of an empty attachment list counts as no
 * media.
 */
const when = <Action>(offered: unknown, action: Action) => (offered ? action : undefined)

/** The server flattens a forward of a forward to its first author. The pictures' copies are filed under this row's. */
const forwardTargetOf = ({ m, conversationRef = '', senderName }: Row): ForwardTarget => ({
  ref: conversationRef,
  messageId: m.id,
  body: m.body,
  authorName: m.forwardedFrom?.authorName ?? authorWithAi(senderName, m.ai),
  attachments: m.attachments ?? [],
  senderId: m.fromUserId,
  priorDropped: m.forwardedFrom?.droppedAttachments ?? 0,
})

function forwardOf(row: Row, forwarding: RowMeans['forwarding']) {
  const { m, onForwardOut } = row
  if (row.noServerRow || row.unopened) return undefined
  const hasWords = /\S/.test(m.body)
  // A secret message goes out through `onForwardOut` alone and never reaches `forwarding` below.
  // Its attachments don't count here: with a body of blanks only, it can't be forwarded.
  if (m.secret) return when(onForwardOut && hasWords, () => onForwardOut?.(m.id))

  if (!forwarding || !row.conversationRef || row.dice) return undefined
  const hasMedia = forwarding.carriesMedia && m.attachments?.length
  return when(hasWords || hasMedia, () => forwarding.open(forwardTargetOf(row)))
}

export function offersOf(row: Row, { forwarding, copy, openEdit }: RowMeans): Offers {
  const { m, selfId, mine, pinned, onReply, onPin, onBanAuthor, onStopAi } = row
  const stored = !row.noServerRow
  // Compares the emoji as it stands, skin tone included, so one's own 👍🏽 doesn't make 👍 mine.
  // `onReact` passes on the opposite of this answer: `true` adds the reaction, `false` takes it
  // back.
  const isMine = (emoji: string) => m.reactions?.some((one) => one.emoji === emoji && one.userId === selfId) ?? false
  return {
    isMine,
    onReact: when(stored && row.canReact !== false, (emoji: string) => row.onReact(m.id, emoji, !isMine(emoji))),
    onReply: when(stored && !row.unopened && onReply, () => onReply?.(m)),
    onForward: forwardOf(row, forwarding),
    onCopy: when(!row.unopened, copy),
    onPin: when(stored && onPin && row.canPin !== false, () => onPin?.(m.id, !pinned)),
    pinned,
    onEdit: when(stored && row.canEdit !== false && isEditable(m, selfId), openEdit),
    onDelete: when(stored && (mine || row.canModerate), () => row.onDelete(m.id)),
    deleteIsModerator: !mine,
    onBanAuthor: when(onBanAuthor, () => onBanAuthor?.(m.fromUserId)),
    onStopAi: when(onStopAi && m.ai && !mine, () => onStopAi?.(m.fromUserId)),
    stopAiLabel: aiStopLabel(row.senderName),
    note: row.aiTitle,
  }
}

/** The whole message; when the rest of a long one can't be fetched, its beginning, marked as such. */
export async function copyTextOf({ m, onFetchFull }: Row, long: LongBody): Promise<CopyText> {
  // A roll is copied with its result: the body " roll " and the value 4 give "roll 4".
  if (m.dice) return `${m.body.trim()} ${m.dice.value}`
  // A body without a toggle is already whole. For a long one, text that is already held spares the
  // fetch; `whole` stays undefined if there is no way to fetch or nothing comes back.
  const whole = long.toggle ? (long.fullText ?? (await onFetchFull?.(m.id, m.editedAt))) : m.body
  const text = whole ?? long.preview
  await prepareBody(text)
  return (text === whole ? bodyCopyText : truncatedCopyText)(text, { mentions: m.mentions })
}
