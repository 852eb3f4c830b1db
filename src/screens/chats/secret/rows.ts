import type { SecretPendingSend, SecretRow } from '../../../domains/secret/index.ts'
import type { PendingDm } from '../../../ground/chat/pending.ts'
import { DM_SEND_FAILURES } from '../../../ground/chat/send-failures.ts'
import type { RowMessage } from '../../../widgets/messages/index.ts'
import { TEXT } from './text.ts'

interface RowContext {
  selfId: string
  peerName: string
}

/** What each record's row was made from, so that a change of one record makes one new row. */
export type RowMemo = ReadonlyMap<SecretRow, { target?: SecretRow; contextKey: string; row: RowMessage }>

const isOpened = ({ secretRow }: SecretRow) => secretRow.state === 'ok'

/** Never the server's sender: a row that didn't open has no author. */
export const signedAuthor = (record: SecretRow): string => (isOpened(record) && record.secretRow.fromUserId) || ''

const replyKey = (authorId: string, uuid: string) => `${authorId}\0${uuid}`

function annotationOf(record: SecretRow, target: SecretRow | undefined, context: RowContext): RowMessage['secret'] {
  const { state, red, kind, warnings, allowForwardOut, deviceLabel, forwardedFrom, replyTo } = record.secretRow
  if (state === 'ok' && kind === 'control') {
    const who = signedAuthor(record) === context.selfId ? 'You' : context.peerName
    return { systemLine: TEXT.forwarding.line(who, allowForwardOut === true) }
  }
  return {
    ...(state !== 'ok' && { notice: TEXT.row(state), red }),
    ...(warnings.length > 0 && { notes: warnings.map((warning) => TEXT.warning[warning]) }),
    ...(deviceLabel && { sentFrom: TEXT.sentFrom(deviceLabel) }),
    ...(forwardedFrom && { forwardClaim: { label: TEXT.forwardedFrom(forwardedFrom), tip: TEXT.forwardedTip } }),
    ...(replyTo && !target && { replyMissing: TEXT.replyMissing }),
  }
}

function rowOf(record: SecretRow, target: SecretRow | undefined, context: RowContext): RowMessage {
  const { id, toUserId, ts, deliveredAt, editedAt, reactions, pinnedAt, pinnedBy } = record
  return {
    ...{ id, toUserId, ts, deliveredAt, editedAt, reactions, pinnedAt, pinnedBy },
    fromUserId: signedAuthor(record),
    body: isOpened(record) ? record.body : '',
    replyTo: target && { id: target.id, fromUserId: signedAuthor(target), body: target.body },
    secret: annotationOf(record, target, context),
  }
}

export function secretThreadRows(records: readonly SecretRow[], context: RowContext, previous?: RowMemo) {
  const quotable = new Map<string, SecretRow>()
  for (const record of records) {
    const { uuid, kind } = record.secretRow
    if (isOpened(record) && uuid && kind !== 'control') quotable.set(replyKey(signedAuthor(record), uuid), record)
  }
  const contextKey = `${context.selfId}\0${context.peerName}`
  const memo: RowMemo = new Map(
    records.map((record) => {
      const { replyTo } = record.secretRow
      const target = replyTo && quotable.get(replyKey(replyTo.fromUserId, replyTo.uuid))
      const made = previous?.get(record)
      const isCurrent = made && made.target === target && made.contextKey === contextKey
      return [record, isCurrent ? made : { target, contextKey, row: rowOf(record, target, context) }]
    }),
  )
  return { rows: [...memo.values()].map(({ row }) => row), memo }
}

const failureOf = (reason: string | undefined) => DM_SEND_FAILURES.find((known) => known === reason) ?? 'timeout'

export const secretPendingRows = (queue: readonly SecretPendingSend[], peerId: string, blocked = false): PendingDm[] =>
  queue
    .filter((entry) => entry.peerId === peerId && entry.text.trim() !== '')
    .map(({ clientNonce, text, at, state, reason, isResealing }) => ({
      nonce: clientNonce,
      toUserId: peerId,
      body: text,
      queuedAt: at,
      ...(state === 'failed' && !isResealing && { failed: blocked ? 'secret-blocked' : failureOf(reason) }),
    }))
