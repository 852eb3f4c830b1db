import type { ChatMessage } from '../../../shared/frames/index.ts'
import { type PendingList, pendingSendRetryable } from '../../ground/chat/pending.ts'
import { dmFailureLabel } from '../../ground/chat/send-failures.ts'
import { snippetOf } from './snippet.ts'

/** No id of the server's holds a colon. */
const PENDING_ID_PREFIX = 'pending:'

export const pendingNonceOf = (rowId: string): string | null =>
  rowId.startsWith(PENDING_ID_PREFIX) ? rowId.slice(PENDING_ID_PREFIX.length) : null

interface SendState {
  failure?: string
  sentId?: string
  slow?: boolean
}

export type PendingStatus = 'sending' | 'sent' | 'failed'

export function pendingRowStatus({ failure, sentId }: SendState): PendingStatus {
  if (sentId !== undefined) return 'sent'
  return failure ? 'failed' : 'sending'
}

export function pendingRowLabel(send: SendState, waitingForConnection = false): string {
  const status = pendingRowStatus(send)
  if (status === 'sent') return 'Sent'
  if (status === 'failed') return dmFailureLabel(send.failure)
  if (waitingForConnection) return 'Waiting for connection…'
  return send.slow ? 'Sending… (slow connection)' : 'Sending…'
}

export interface PendingBubble extends SendState {
  m: ChatMessage
  canRetry: boolean
}

/** This machine's clock may run behind the server's, so a waiting send is never dated before the newest message. */
export const pendingBubbles = (sends: PendingList, selfId: string, newestTs: number, now: number): PendingBubble[] =>
  sends.map((send) => ({
    m: {
      id: PENDING_ID_PREFIX + send.nonce,
      fromUserId: selfId,
      body: send.extra?.attachments?.length ? snippetOf(send.body) : send.body,
      ts: Math.max(send.queuedAt, newestTs + 1),
    },
    failure: send.failed,
    sentId: send.sentId,
    slow: send.slow,
    canRetry: pendingSendRetryable(send, now),
  }))
