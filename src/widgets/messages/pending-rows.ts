import { useMemo } from 'react'
import type { ChatMessage } from '../../../shared/frames/index.ts'
import { type PendingDm, type PendingList, pendingSendRetryable } from '../../ground/chat/pending.ts'
import { ATTACHMENT_PREVIEW } from '../../ground/chat/previews.ts'
import { dmFailureLabel } from '../../ground/chat/send-failures.ts'
import { useOnce } from '../../ground/state/store.ts'
import type { PendingRow } from './types.ts'

/** No id of the server's holds a colon. */
const PENDING_ID_PREFIX = 'pending:'

const SENDING_SLOW = 'Sending… (slow connection)'
export const WAITING_FOR_CONNECTION = 'Waiting for connection…'

const pendingIdFor = (nonce: string): string => PENDING_ID_PREFIX + nonce

export const pendingNonceOf = (rowId: string): string | null =>
  rowId.startsWith(PENDING_ID_PREFIX) ? rowId.slice(PENDING_ID_PREFIX.length) : null

/**
 * React keys for a thread's rows. A sent message has the key of the waiting row that it replaces, so that the row stays
 * on the page: a new one would be read out again.
 */
export const useRowKeys = () =>
  useOnce(() => {
    const waiting = new Set<string>()
    const keys = new Map<string, string>() // decided once: a row from the stored queue may join its own message
    return ({ id, clientNonce }: ChatMessage): string => {
      const nonce = pendingNonceOf(id)
      if (nonce) waiting.add(nonce)
      else if (!keys.has(id)) keys.set(id, clientNonce && waiting.delete(clientNonce) ? pendingIdFor(clientNonce) : id)
      return keys.get(id) ?? id
    }
  })

/** A queued send names its reason `failed`, a bubble `failure`. */
interface SendState {
  failed?: string
  failure?: string
  sentId?: string
  slow?: boolean
}

export type PendingStatus = 'sending' | 'sent' | 'failed'

export function pendingRowStatus({ failed, failure = failed, sentId }: SendState): PendingStatus {
  if (sentId !== undefined) return 'sent'
  return failure ? 'failed' : 'sending'
}

export function pendingRowLabel(send: SendState): string {
  const status = pendingRowStatus(send)
  if (status === 'sent') return 'Sent'
  if (status === 'failed') return dmFailureLabel(send.failure ?? send.failed)
  return send.slow ? SENDING_SLOW : 'Sending…'
}

export const pendingLabelWhileWaiting = (status: PendingStatus, label: string, waiting = false): string =>
  waiting && status === 'sending' ? WAITING_FOR_CONNECTION : label

/** This machine's clock may run behind the server's, so a waiting send is never dated before the newest message. */
const pendingRowTs = (queuedAt: number, newestTs?: number | null): number =>
  typeof newestTs === 'number' ? Math.max(queuedAt, newestTs + 1) : queuedAt

export interface PendingBubble {
  m: ChatMessage & { replyToId?: string }
  failure?: string
  sentId?: string
  slow?: boolean
  canRetry: boolean
}

/** So that one more send redraws none of the rows that already wait. */
const lastBubbles = new WeakMap<PendingDm, PendingBubble>()

function bubbleOf(send: PendingDm, selfId: string, ts: number, canRetry: boolean): PendingBubble {
  const last = lastBubbles.get(send)
  if (last?.m.ts === ts && last.canRetry === canRetry) return last

  const { attachments, mentions, replyToId } = send.extra ?? {}
  const body = send.body.trim() || (attachments?.length ? ATTACHMENT_PREVIEW : send.body)
  const bubble = {
    m: { id: pendingIdFor(send.nonce), fromUserId: selfId, body, ts, replyToId, mentions },
    failure: pendingRowStatus(send) === 'failed' ? send.failed : undefined,
    sentId: send.sentId,
    slow: send.slow,
    canRetry,
  }
  lastBubbles.set(send, bubble)
  return bubble
}

export const pendingBubbles = (sends: PendingList, selfId: string, newestTs?: number | null, now = Date.now()) =>
  sends.map((send) => bubbleOf(send, selfId, pendingRowTs(send.queuedAt, newestTs), pendingSendRetryable(send, now)))

type ById = (id: string) => void

interface PendingActions {
  retry?: ById
  discard?: ById
}

const byRowId = (act?: ById): ById | undefined =>
  act &&
  ((rowId) => {
    const nonce = pendingNonceOf(rowId)
    if (nonce !== null) act(nonce)
  })

/** Turns the host's callbacks, which take a nonce, into a row's, which take its id. */
export const usePendingActions = (onRetry?: ById, onDiscard?: ById): PendingActions =>
  useMemo(() => ({ retry: byRowId(onRetry), discard: byRowId(onDiscard) }), [onRetry, onDiscard])

export const pendingRowProps = (
  { failure, sentId, slow, canRetry }: Omit<PendingBubble, 'm'>,
  { retry, discard }: PendingActions,
  waitingForConnection = false,
): PendingRow => ({
  pending: true,
  failure,
  sentId,
  slowSend: slow,
  waitingForConnection,
  onRetryFailed: canRetry ? retry : undefined,
  onDiscardFailed: failure ? discard : undefined,
})
