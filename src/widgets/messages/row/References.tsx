// The lines above a message that say where it comes from: a forward, a command, a reply.
import Forward from 'lucide-react/icons/forward'
import Hash from 'lucide-react/icons/hash'
import Reply from 'lucide-react/icons/reply'
import SquareSlash from 'lucide-react/icons/square-slash'
import Users from 'lucide-react/icons/users'
import { isolate } from '../../../../shared/bidi.ts'
import { spellArgValue } from '../../../../shared/commands/arguments.ts'
import type { CommandInteraction, ForwardSource } from '../../../../shared/frames/index.ts'
import { BotChip } from '../../people/index.ts'
import { authorLabel, needsBotMark } from '../authors.ts'
import { droppedAttachmentsLabel } from '../dropped-attachments.ts'
import { snippetOf } from '../snippet.ts'
import type { ThreadAuthor } from '../types.ts'
import type { Row } from './facts.ts'
import styles from './References.module.css'

const FORWARD_LABEL = 'Forwarded from'
const SOURCE_WORDS = { dm: 'a direct message', group: 'the group', channel: 'the channel' }
/**
 * Stands for the user of a command who can't be found; UNKNOWN does the same for the author of a
 * quoted message.
 */
const SOMEONE: ThreadAuthor = { name: 'Someone', isBot: false }
const UNKNOWN: ThreadAuthor = { name: 'Unknown', isBot: false }

/**
 * A source of no stated kind reads as "a conversation", so the line is complete without it.
 */
const forwardSourceWord = (kind: ForwardSource['sourceKind']) => (kind ? SOURCE_WORDS[kind] : 'a conversation')

/**
 * An empty name counts as missing, hence || and not ??. A group without a name gives "unnamed"; a
 * channel, or a source of no stated kind, gives "unknown".
 */
const forwardSourceChipText = ({ sourceKind, sourceName }: ForwardSource) =>
  sourceName || (sourceKind === 'group' ? 'unnamed' : 'unknown')

/**
 * Options named a and b after the command cmd give "/cmd a:… b:…", in the order they came in.
 * Without options the result is "/cmd", with no space after it.
 */
const formatInvocation = (command: string, options: CommandInteraction['options']) =>
  [`/${command}`, ...options.map(({ name, value }) => `${name}:${spellArgValue(value)}`)].join(' ')

/** No control: the original may stand in a conversation that the reader can't open. */
export function ForwardLine({ row: { m } }: { row: Row }) {
  const glyph = <Forward className="icon xs" aria-hidden />
  // A secret message brings its own wording for a forward. It is looked at first and ends the
  // function, so forwardedFrom adds nothing to such a line.
  const claim = m.secret?.forwardClaim
  if (claim) {
    return (
      <p className={styles.line} title={claim.tip}>
        {glyph}
        <span className="cut">{claim.label}</span>
      </p>
    )
  }

  if (!m.forwardedFrom) return null
  // A missing count becomes 0, and the note about attachments left out appears only above that.
  const { authorName, authorHandle, authorKind, droppedAttachments = 0 } = m.forwardedFrom
  return (
    <p className={`${styles.line} ${styles.forward}`}>
      <span className={styles.part}>
        {glyph}
        <span className={styles.fixed}>{FORWARD_LABEL}</span>{' '}
        <b className="cut" title={authorHandle ?? authorName}>
          {authorName}
        </b>{' '}
        {authorKind === 'bot' && <BotChip small />}
      </span>
      <Source source={m.forwardedFrom} />
      {droppedAttachments > 0 && (
        <span className={`cut ${styles.aside}`}>{droppedAttachmentsLabel(droppedAttachments)}</span>
      )}
    </p>
  )
}

/** The name stands in a chip, so that words appended to it can't pass for the line's own. */
function Source({ source }: { source: ForwardSource }) {
  // A direct message is named by its kind alone and gets no chip, so its sourceName is never
  // shown. A source of no stated kind does get a chip, with the icon of a group.
  const { sourceKind, sourceName = '' } = source
  const Icon = sourceKind === 'channel' ? Hash : Users
  return (
    <span className={styles.part}>
      <span className={`cut ${styles.aside}`}>{forwardSourceWord(sourceKind)}</span>{' '}
      {sourceKind !== 'dm' && (
        <span className={styles.source} title={sourceName}>
          <Icon className="icon" aria-hidden />
          <span className="cut">{forwardSourceChipText(source)}</span>
        </span>
      )}
    </span>
  )
}

export function CommandLine({ row: { m, resolveAuthor } }: { row: Row }) {
  if (!m.interaction) return null
  // The fallback covers both a host that gave no resolver and an id that the resolver doesn't
  // know, so the line always has a name to show.
  const invoker = resolveAuthor?.(m.interaction.userId, 'user') ?? SOMEONE
  const invocation = formatInvocation(m.interaction.command, m.interaction.options)
  // The visible name and invocation may be cut to fit, so the tooltip holds the whole sentence.
  return (
    <p className={`${styles.line} ${styles.command}`} title={`${isolate(authorLabel(invoker))} used ${invocation}`}>
      <SquareSlash className="icon xs" aria-hidden />
      <AuthorName author={invoker} /> <span className={styles.fixed}>used</span>{' '}
      <span className={`cut ${styles.invocation}`}>{invocation}</span>
    </p>
  )
}

/** What stands in place of a quotation that can't be shown. */
function missingReply({ m: { replyTo, secret }, replyBlocked }: Row): string | undefined {
  // The order decides which text wins. A message without a quotation can only have the secret's
  // own text, if that is set. A deleted original is called deleted even when its author is
  // blocked. Undefined means that nothing is missing, which also holds for a message that is no
  // reply at all.
  if (!replyTo) return secret?.replyMissing
  if (replyTo.deleted) return 'Original message was deleted'
  return replyBlocked ? 'Blocked message' : undefined
}

/**
 * The missing text is checked first, so the words of a blocked author or a deleted message never
 * reach the quotation below. That line is plain text, as there is nothing to jump to.
 */
export function ReplyLine({ row }: { row: Row }) {
  const glyph = <Reply className="icon xs" aria-hidden />
  const missing = missingReply(row)
  if (missing) {
    return (
      <p className={styles.line}>
        {glyph}
        <i className="cut">{missing}</i>
      </p>
    )
  }

  // Still empty here when the message is no reply, and then there is no line.
  const target = row.m.replyTo
  if (!target) return null
  // A quotation without an author's id skips the lookup. That case, a missing resolver and an
  // author not found all end at UNKNOWN.
  const author = (target.fromUserId && row.resolveAuthor?.(target.fromUserId, target.fromKind)) || UNKNOWN
  // The jump goes to the id of the quoted message, not to that of this row.
  return (
    <button
      type="button"
      className={`bare ${styles.line} ${styles.reply}`}
      title="Jump to the original message"
      onClick={() => row.onJumpTo?.(target.id)}
    >
      {glyph}
      <AuthorName author={author} />
      <span className="cut">{snippetOf(target.body)}</span>
    </button>
  )
}

/**
 * The bot mark stands outside the text that may be cut, so a long name can't push it out of sight.
 */
const AuthorName = ({ author }: { author: ThreadAuthor }) => (
  <>
    <b className="cut">{author.name}</b>
    {needsBotMark(author) && <BotChip small />}
  </>
)
