/*
 * Turns server records into the rows that a thread shows and merges them with the rows it already
 * has. upsertRows builds each row through rowFor, which starts it as opening, or as bad-header
 * when there is no envelope, and carries opened text over only where sameRecord holds. The same
 * comparison decides in verdicts.ts whether a finished verdict still applies to its row.
 */
import type { ChatMessage } from '../../../../shared/frames/index.ts'
import { readEnvelope } from '../../../../shared/frames/secret.ts'
import { b64Bytes } from '../../../../shared/secret/bytes.ts'
import { orNull } from '../../../../shared/secret/error.ts'
import { SECRET_HEADER_V2_B64_MAX } from '../../../../shared/secret/limits.ts'
import { readHeaderFields } from '../../../../shared/secret/message/header-fields.ts'
import { isRedFailure, type OpenFailure } from '../../../../shared/secret/message/open-failure.ts'
import type { MessageHeader, SecretEnvelope } from '../../../../shared/secret/message/types.ts'
import type { SecretRow, Verdict } from './state.ts'

const OPENING: Verdict = { body: '', secretRow: { state: 'opening', red: false, warnings: [] } }

/** Decoded, not verified. */
export function headerOf(sealed: { header: string } | undefined): MessageHeader | null {
  const bytes = b64Bytes(sealed?.header, SECRET_HEADER_V2_B64_MAX)
  return bytes && orNull(() => readHeaderFields(bytes))
}

/**
 * With a header, the row keeps its uuid, editSeq and kind although the text can't be shown.
 */
export function unopened(state: OpenFailure, header?: MessageHeader): Verdict {
  const named = header && { uuid: header.uuid, editSeq: header.editSeq, kind: header.kind }
  return { body: '', secretRow: { state, red: isRedFailure(state), warnings: [], ...named } }
}

/** The server's time of the version that the row holds. */
export const rowTime = ({ editedAt, ts }: Pick<ChatMessage, 'editedAt' | 'ts'>): number => editedAt ?? ts

export const otherParty = ({ fromUserId, toUserId }: ChatMessage, userId: string): string | undefined =>
  fromUserId === userId ? toUserId : fromUserId

/**
 * Two missing envelopes don't count as the same, so a verdict can't land on a row without one.
 */
const sameEnvelope = (a?: SecretEnvelope, b?: SecretEnvelope) =>
  a !== undefined && a.header === b?.header && a.ct === b.ct && a.sig === b.sig

/** Everything that a verdict depends on is the same. */
export const sameRecord = (a: SecretRow, b: SecretRow): boolean =>
  a.fromUserId === b.fromUserId &&
  a.toUserId === b.toUserId &&
  a.ts === b.ts &&
  a.editedAt === b.editedAt &&
  sameEnvelope(a.envelope, b.envelope)

/** Opened text stays only with the identical record: the server can't move it to another author, time or row. */
function rowFor(record: ChatMessage, held: SecretRow | undefined): SecretRow {
  const { id, fromUserId, toUserId, ts, editedAt, deliveredAt, clientNonce, reactions, pinnedAt, pinnedBy } = record
  const fields = { id, fromUserId, toUserId, ts, editedAt, deliveredAt, clientNonce, reactions, pinnedAt, pinnedBy }
  if (!record.envelope) return { ...fields, ...unopened('bad-header') }
  // Delivery, reactions and pins come from the new record even when the held text is kept, so a
  // reaction doesn't close an opened message.
  const row = { ...fields, envelope: readEnvelope(record.envelope), ...OPENING }
  return held && sameRecord(held, row) ? { ...row, body: held.body, secretRow: held.secretRow } : row
}

/**
 * Equal times fall back to the id: rows b and a, both at ts 5, sort as a, b.
 */
const inOrder = (a: SecretRow, b: SecretRow) => a.ts - b.ts || (a.id < b.id ? -1 : 1)

/** `held` are the rows whose opened text an identical record takes over. */
export function upsertRows(
  rows: readonly SecretRow[],
  records: readonly ChatMessage[],
  held: readonly SecretRow[] = rows,
): SecretRow[] {
  const heldById = new Map(held.map((row) => [row.id, row]))
  // Held rows only lend their text; one that is in neither `rows` nor `records` stays out of the
  // result. For an id repeated in `records`, the last record wins.
  const next = new Map(rows.map((row) => [row.id, row]))
  for (const record of records) next.set(record.id, rowFor(record, heldById.get(record.id)))
  return [...next.values()].sort(inOrder)
}
