/*
 * Works out everything that a row's components need to know before they draw. rowOf takes the
 * bubble's props and whether a blocked message was revealed, and returns the props with the
 * derived facts added, so the host's callbacks travel along in the same Row. rowMarkers then turns
 * that Row into class names. isEditable asks for no more than the message and the reader's id, so
 * it can be used without a Row.
 */
import { isolate } from '../../../../shared/bidi.ts'
import type { DiceResult } from '../../../../shared/emoji/dice.ts'
import { senderTag } from '../../../../shared/handles.ts'
import { isMentionOf } from '../../../ground/chat/mentions.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import { isRenderableDice } from '../../emoji/index.ts'
import { type PendingStatus, pendingLabelWhileWaiting, pendingRowLabel, pendingRowStatus } from '../pending-rows.ts'
import type { MessageBubbleProps, RowMessage } from '../types.ts'

interface SendMark {
  status: PendingStatus
  label: string
}

/** A row's inputs, with what follows from them. */
export interface Row extends MessageBubbleProps {
  /** A secret message that didn't open. Nothing proves its author, so it names none. */
  unopened: boolean
  /**
   * False for an unopened message even if it carries the person's own id.
   */
  mine: boolean
  /** The server holds no message that an action could name. */
  noServerRow: boolean
  /**
   * Null for a row that isn't pending; the time is then shown in its place.
   */
  send: SendMark | null
  /**
   * Says whether to draw the bot mark. A bot whose name already says so has false here.
   */
  isBot: boolean
  tag?: string
  aiTitle?: string
  pinned: boolean
  /** A blocked author's row that hasn't been revealed. */
  collapsed: boolean
  /**
   * For a blocked author this follows the reveal alone, so a revealed row names its writer even in
   * the middle of a group.
   */
  showsHead: boolean
  /** Only a roll that has a scene. */
  dice?: DiceResult
}

/**
 * Both names are free text, so each is isolated to keep one written right to left from reordering
 * the sentence around it.
 */
const aiSentByLabel = (senderName: string, tokenName: string, mine: boolean) =>
  mine ? `Sent by your AI (${isolate(tokenName)})` : `Sent by ${isolate(senderName)}'s AI (${isolate(tokenName)})`

/**
 * Only undefined means that the message opened; an empty notice would still count as unopened.
 */
const isUnopened = (m: RowMessage) => m.secret?.notice !== undefined
const diceOf = ({ dice }: RowMessage) => (dice && isRenderableDice(dice) ? dice : undefined)

/**
 * A roll without a scene is shown as plain words and stays editable; one with a scene does not.
 */
export const isEditable = (m: RowMessage, selfId: string): boolean =>
  m.fromUserId === selfId &&
  m.kind !== 'call' &&
  !m.forwardedFrom &&
  !diceOf(m) &&
  !isUnopened(m) &&
  m.secret?.systemLine === undefined

function sendMarkOf({ m, failure, sentId, slowSend, waitingForConnection }: MessageBubbleProps): SendMark {
  const state = { failure, sentId, slow: slowSend }
  const status = pendingRowStatus(state)
  // A secret message may word its own failure, and that wins over the general label. The
  // connection text replaces only the sending label: a failed row keeps its reason while offline.
  const ownLabel = status === 'failed' ? m.secret?.failedLabel : undefined
  return { status, label: ownLabel ?? pendingLabelWhileWaiting(status, pendingRowLabel(state), waitingForConnection) }
}

/**
 * With blocked true and revealed false the row is collapsed and has no header line; revealing
 * turns both round, whatever startsGroup says. For an author who isn't blocked, revealed has no
 * effect and startsGroup decides about the header line.
 */
export function rowOf(props: MessageBubbleProps, revealed: boolean): Row {
  const { m, selfId, blocked = false } = props
  const unopened = isUnopened(m)
  const mine = m.fromUserId === selfId && !unopened
  const author = props.resolveAuthor?.(m.fromUserId, m.fromKind)
  return {
    ...props,
    unopened,
    mine,
    noServerRow: Boolean(props.pending || props.privateReply),
    send: props.pending ? sendMarkOf(props) : null,
    isBot: (m.fromKind === 'bot' || author?.isBot === true) && !author?.nameSaysBot,
    tag: mine ? undefined : senderTag(props.sender?.discriminator),
    aiTitle: m.ai && aiSentByLabel(props.senderName, m.ai.tokenName, mine),
    pinned: m.pinnedAt !== undefined,
    collapsed: blocked && !revealed,
    showsHead: blocked ? revealed : props.startsGroup,
    dice: diceOf(m),
  }
}

/** Scrolling, selecting, searching and the chat appearance all find rows by these classes. */
export const rowMarkers = (row: Row, editing: boolean) =>
  classNames(
    'group-msg',
    row.mine ? 'mine' : 'theirs',
    row.startsGroup ? 'starts' : 'cont',
    row.searchCls,
    isMentionOf(row.m, row.selfId) && !row.collapsed && 'mentions-me',
    row.send && `pending ${row.send.status}`,
    row.privateReply && 'private-reply',
    row.collapsed && 'blocked-collapsed',
    editing && 'editing',
  )
