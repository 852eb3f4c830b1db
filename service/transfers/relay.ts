// A "relay" offer: the sender uploads the encrypted file, and it stays until the recipient has saved it.
import { MAX_MEDIA_FILE_BYTES } from '../../shared/limits.ts'
import { id } from '../core/check.ts'
import { type Domain, on } from '../core/domain.ts'
import { type Caller, callersOf, sendTo } from '../core/peers.ts'
import { byteCount, fitsCipherSize, keyEnvelope } from '../media/checks.ts'
import { endUploads, grantDownload, grantUpload } from '../storage/addresses.ts'
import { blobs } from '../storage/blobs.ts'
import { announce, close, from, openTransfer, sentTo, settle, type Transfer, updateTransfer } from './records.ts'

/**
 * Silent without an envelope, so `greet` can pass it any open transfer: a direct offer or an
 * unfinished upload sends nothing.
 */
function tellReady(caller: Caller, { transferId, keyEnvelope, size, sha256, name, mime, fromUserId }: Transfer) {
  if (keyEnvelope) caller.send({ type: 'file-relay-in', transferId, keyEnvelope, size, sha256, name, mime, fromUserId })
}

const grant = from<{ cipherSize: number }>('fromUserId', (ctx, transfer, caller, { cipherSize }) => {
  // A finished upload can't be replaced. The states 'uploading' and 'failed' do pass, so a broken
  // upload can be started again.
  if (transfer.mode !== 'relay' || transfer.state === 'ready') return
  // 'failed' leaves the transfer open, and the sender may ask again with a size that fits.
  if (!fitsCipherSize(transfer.size, cipherSize)) return close(ctx, transfer, 'failed')
  // `uploaded` accepts nothing before this state is set.
  const { transferId } = updateTransfer(ctx, transfer, { state: 'uploading' })
  caller.send({ type: 'file-relay-grant', transferId, ...grantUpload(ctx, transferId, cipherSize) })
})

const uploaded = from<{ cipherSize: number; keyEnvelope: string }>('fromUserId', (ctx, transfer, caller, frame) => {
  if (transfer.state !== 'uploading') return
  // The stored size decides, not the sender's word. On a mismatch `close` also removes the object,
  // so a new attempt starts from nothing.
  if (blobs(ctx).sizeOf(transfer.transferId) !== frame.cipherSize) return close(ctx, transfer, 'failed')
  endUploads(ctx, transfer.transferId)
  const ready = updateTransfer(ctx, transfer, { state: 'ready', keyEnvelope: frame.keyEnvelope })
  // The sender's other logins get the new record, while the recipient's get the envelope and what
  // they need to fetch the file.
  announce(ctx, ready, ready.fromUserId, caller)
  for (const device of callersOf(ctx, ready.toUserId)) tellReady(device, ready)
})

const sendAddress = from<object>('toUserId', (ctx, { transferId, state }, caller) => {
  // The address is granted at each fetch, not sent along with the envelope.
  if (state === 'ready') caller.send({ type: 'file-relay-url', transferId, ...grantDownload(ctx, transferId) })
})

const saved = from<object>('toUserId', (ctx, transfer, caller) => {
  // An acknowledgement that came too early would otherwise delete an upload still under way.
  if (transfer.state !== 'ready') return
  // `settle` removes the stored file, so this must wait for the recipient's word. Their other
  // logins are told 'completed', and the sender gets a frame of its own below.
  announce(ctx, settle(ctx, transfer, 'delivered'), caller.userId, caller)
  sendTo(ctx, transfer.fromUserId, { type: 'file-delivered', transferId: transfer.transferId })
})

export const fileRelay: Domain = {
  features: { fileRelay: true, relayMaxBytes: MAX_MEDIA_FILE_BYTES },
  frames: [
    on('file-relay-request', { transferId: id, cipherSize: byteCount }, grant),
    on('file-relay-done', { transferId: id, cipherSize: byteCount, keyEnvelope }, uploaded),
    on('file-relay-fetch', { transferId: id }, sendAddress),
    on('file-relay-ack', { transferId: id }, saved),
  ],
  greet(ctx, caller) {
    // The index also holds finished transfers and those of former friends; `openTransfer` leaves
    // them out.
    for (const transfer of sentTo(ctx, caller.userId)) {
      if (openTransfer(ctx, caller.userId, transfer.transferId)) tellReady(caller, transfer)
    }
  },
}
