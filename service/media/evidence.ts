// A report keeps what the reported person sent. The reporter's device gives the key, or uploads its own copy.
import { REPORT_EVIDENCE_UPLOAD_MAX_BYTES } from '../../shared/limits.ts'
import { DRAWN_ATTACHMENT_KINDS, isKnownAttachmentKind } from '../../shared/media/attachments.ts'
import { ciphertextTotalSize, DEFAULT_CHUNK_SIZE } from '../../shared/media/layout.ts'
import { id, optional } from '../core/check.ts'
import { type Context, newId } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, callersOf } from '../core/peers.ts'
import { endUploads, grantUpload, isUploaded } from '../storage/addresses.ts'
import { blobs } from '../storage/blobs.ts'
import type { Frozen } from '../store/frozen.ts'
import { groupIndex } from '../store/indexes.ts'
import { storedTable, updateRow } from '../store/table.ts'
import { reach } from './access.ts'
import { keyEnvelope } from './checks.ts'
import { copyOf, factsOf, type Item, items, itemsOf } from './items.ts'

type Evidence = Frozen<{
  reportId: string
  byUserId: string
  item: ReturnType<typeof factsOf>
  /** Its key in the storage. */
  objectId: string
  /** Once it is there: its key, and the id to which its chunks are bound. */
  kept?: { keyEnvelope: string; aadId: string }
}>

interface Ref {
  reportId: string
  mediaId: string
}

const MAX_ITEMS_PER_REPORT = 20

export const evidence = storedTable<Evidence>('report-evidence')
const evidenceOf = groupIndex(evidence, ({ byUserId }) => byUserId)

const keyOf = ({ reportId, mediaId }: Ref) => `${reportId}/${mediaId}`

/**
 * Sends one frame for each report that still has items without `kept`. It runs after a new report
 * and as the domain's `greet`, so a device that was away can be asked later.
 */
function askForEvidence(ctx: Context, caller: Caller) {
  const missing = evidenceOf(ctx, caller.userId).filter(({ kept }) => !kept)
  for (const reportId of new Set(missing.map((row) => row.reportId))) {
    caller.send({
      type: 'report-evidence-req',
      reportId,
      items: missing.flatMap((row) => (row.reportId === reportId ? row.item : [])),
    })
  }
}

/** What was sent to the reporter alone counts even after an unsend or a block. */
function wasReceived(ctx: Context, userId: string, item: Item): boolean {
  if (!item.messageId || !isKnownAttachmentKind(item, DRAWN_ATTACHMENT_KINDS)) return false
  // `conversationRef` is the sender's name for the conversation, so `dm:` with the reporter's id
  // means a direct message to them, and `reach` isn't consulted. Elsewhere the reporter must still
  // reach the item.
  return item.conversationRef === `dm:${userId}` || typeof reach(ctx, userId, item.mediaId) !== 'string'
}

export function collectEvidence(ctx: Context, byUserId: string, reportedId: string): void {
  const reportId = `${byUserId}-${reportedId}`
  const received = itemsOf(ctx, reportedId).filter((item) => wasReceived(ctx, byUserId, item))
  for (const item of received.slice(-MAX_ITEMS_PER_REPORT)) {
    const key = keyOf({ reportId, mediaId: item.mediaId })
    // The report id comes from the two user ids alone, so a second report on the same person meets
    // the same rows. Overwriting one would lose its `kept` and its `objectId`.
    if (!evidence(ctx).has(key))
      evidence(ctx).set(key, { reportId, byUserId, item: factsOf(item), objectId: newId(ctx, 'e') })
  }
  for (const caller of callersOf(ctx, byUserId)) askForEvidence(ctx, caller)
}

/** `step` runs for the reporter's missing item, and returns the state to answer with. */
const onMissing =
  <Fields>(step: (ctx: Context, row: Evidence, frame: Fields, caller: Caller) => string | undefined) =>
  (ctx: Context, caller: Caller, frame: Fields & Ref) => {
    const { reportId, mediaId } = frame
    const row = evidence(ctx).get(keyOf(frame))
    // An unknown row, another user's row and one already kept all answer `closed`, so of several
    // devices only the first to deliver counts.
    const state = row?.byUserId === caller.userId && !row.kept ? step(ctx, row, frame, caller) : 'closed'
    if (state) caller.send({ type: 'report-evidence-state', reportId, mediaId, state })
  }

function keep(ctx: Context, { reportId, item, objectId }: Evidence, kept: Evidence['kept']) {
  endUploads(ctx, objectId)
  updateRow(evidence(ctx), keyOf({ reportId, mediaId: item.mediaId }), { kept })
  return 'stored'
}

const keepServerCopy = onMissing<{ keyEnvelope: string; servedAs?: string }>((ctx, row, { keyEnvelope, servedAs }) => {
  const item = items(ctx).get(row.item.mediaId)
  const aadId = item && copyOf(ctx, item)?.objectId
  // The envelope fits only chunks bound to the id that the device read. If `m1` is now served as
  // `r7`, a frame without `servedAs` compares `r7` with `m1` and gets `need-upload`, as does any
  // frame once the copy has expired.
  if (aadId !== (servedAs ?? row.item.mediaId)) return 'need-upload'
  // An earlier upload may have left bytes under this key. The evidence has a key of its own, so
  // dropping the item's copy later doesn't take it along.
  blobs(ctx).remove(row.objectId)
  blobs(ctx).copy(aadId, row.objectId)
  return keep(ctx, row, { keyEnvelope, aadId })
})

const grantEvidenceUpload = onMissing<object>((ctx, { reportId, item, objectId }, _, caller) => {
  if (item.bytes > REPORT_EVIDENCE_UPLOAD_MAX_BYTES) return 'too-large'
  // The limit above applies to the size before encryption, while the grant is for the size of the
  // encrypted chunks.
  const { url, headers } = grantUpload(ctx, objectId, ciphertextTotalSize(item.bytes, DEFAULT_CHUNK_SIZE))
  // A fresh upload binds its chunks to the evidence object's id, whereas a server copy keeps the
  // id it was encrypted under.
  caller.send({ type: 'report-evidence-grant', reportId, mediaId: item.mediaId, aadId: objectId, url, headers })
  return undefined
})

/**
 * `retry` leaves the row without `kept`, so the device can report the upload again.
 */
const keepUpload = onMissing<{ keyEnvelope: string }>((ctx, row, { keyEnvelope }) =>
  isUploaded(ctx, row.objectId) ? keep(ctx, row, { keyEnvelope, aadId: row.objectId }) : 'retry',
)

const REF = { reportId: id, mediaId: id }

export const reportEvidence: Domain = {
  frames: [
    on('report-evidence-copy', { ...REF, keyEnvelope, servedAs: optional(id) }, keepServerCopy),
    on('report-evidence-upload-req', REF, grantEvidenceUpload),
    on('report-evidence-uploaded', { ...REF, keyEnvelope }, keepUpload),
  ],
  greet: askForEvidence,
}
