// A bare client that uploads and opens attachments with real keys.
import { createHash } from 'node:crypto'
import { bytesToB64Url } from '../../shared/base64url.ts'
import type {
  AttachmentDescriptor,
  ClientFrame,
  ClientFrameOf,
  EpochGrant,
  SendExtra,
  ServerFrame,
} from '../../shared/frames/index.ts'
import { cmkKcv, type EpochKey, generateCmk, openContentKeyToEnvelope } from '../../shared/media/channel-keys.ts'
import { createEncryptor } from '../../shared/media/chunks.ts'
import { generateDeviceKeyPair, openCmkWrap, openWrapToEnvelope } from '../../shared/media/device-wrap.ts'
import { chunkRanges, ciphertextTotalSize, DEFAULT_CHUNK_SIZE } from '../../shared/media/layout.ts'
import { mintEpochWraps } from '../../shared/media/sealing.ts'
import { sendKeysFor } from '../../shared/media/send-keys.ts'
import type { TestClient } from './client.ts'
import { answersTo } from './community-scene.ts'
import { decryptObject } from './controls/media.ts'
import { must } from './controls/owner.ts'

/**
 * `mime` and `name` describe the attachment, while `retention` goes into the upload request as it
 * is.
 */
type UploadOptions = Partial<Pick<AttachmentDescriptor, 'mime' | 'name'>> & { kind?: 'file' | 'video' } & Pick<
    ClientFrameOf<'media-upload-request'>,
    'retention'
  >

export const sha256Of = (bytes: Uint8Array): string => createHash('sha256').update(bytes).digest('hex')

/**
 * Frames already queued are taken first, so an older frame of the same type can't pass for the
 * answer. The label names both types, to show which exchange failed.
 */
export async function answerOf<Type extends ServerFrame['type']>(client: TestClient, frame: ClientFrame, type: Type) {
  await client.take()
  client.send(frame)
  return must((await client.takeOnly(type))[0], `${type} in answer to ${frame.type}`)
}

/** Returns the object's key. */
export async function putEncrypted(url: string, transferId: string, bytes: Uint8Array): Promise<string> {
  // The id goes into the encryption, so decrypting needs the same one: a transfer's id for the
  // relay, a media id for attachments.
  const { encryptChunk, keyEnvelope, chunkSize } = createEncryptor({ transferId })
  const chunks = []
  // Chunks are encrypted one after another and collected in index order, with the last one marked
  // as final. Their order in the array is their order in the uploaded object.
  for (const { index, start, end, isFinal } of chunkRanges(bytes.length, chunkSize)) {
    chunks.push(await encryptChunk(index, bytes.subarray(start, end), isFinal))
  }
  const { status } = await fetch(url, { method: 'PUT', body: new Blob(chunks) })
  // Stops here on a refused upload, before its key can be handed on as if the object were there.
  if (status !== 200) throw new Error(`PUT ${status}`)
  return keyEnvelope
}

/** Leaves the file in the relay for that person. */
export async function sendThroughRelay(sender: TestClient, toUserId: string, name: string, bytes: Uint8Array) {
  const file = { name, size: bytes.length, mime: '', sha256: sha256Of(bytes), mode: 'relay' } as const
  const { transferId } = await answerOf(sender, { type: 'file-offer', toUserId, ...file }, 'file-offer-out')
  // The size is declared before anything is encrypted, so it is computed from the plain length. It
  // holds as long as the encryptor cuts chunks of `DEFAULT_CHUNK_SIZE` too.
  const cipherSize = ciphertextTotalSize(bytes.length, DEFAULT_CHUNK_SIZE)
  const { url } = await answerOf(sender, { type: 'file-relay-request', transferId, cipherSize }, 'file-relay-grant')
  const keyEnvelope = await putEncrypted(url, transferId, bytes)
  await answersTo(sender, { type: 'file-relay-done', transferId, cipherSize, keyEnvelope })
  return { transferId, cipherSize, keyEnvelope }
}

/**
 * `bytes` and `sha256` describe the plain content, `cipherSize` what will be uploaded. Without a
 * `kind` the field stays undefined here, and `upload` calls the attachment an image.
 */
export function uploadRequest(
  conversationRef: string,
  bytes: Uint8Array,
  { kind, mime = 'image/png', retention }: UploadOptions = {},
) {
  const item = {
    kind,
    mime,
    bytes: bytes.length,
    cipherSize: ciphertextTotalSize(bytes.length, DEFAULT_CHUNK_SIZE),
    sha256: sha256Of(bytes),
  }
  return { type: 'media-upload-request' as const, conversationRef, items: [item], retention, epochs: true }
}

/**
 * The ref is a kind and an id: 'group:g7' gives a `group-send` with `groupId` 'g7'. Any kind other
 * than dm or group becomes a channel send. `extra` is spread last, so a body in it would replace
 * the empty one.
 */
export function sendFrame(ref: string, extra: SendExtra): ClientFrame {
  const [kind, id = ''] = ref.split(':')
  if (kind === 'dm') return { type: 'dm-send', toUserId: id, body: '', ...extra }
  if (kind === 'group') return { type: 'group-send', groupId: id, body: '', ...extra }
  return { type: 'channel-send', communityId: '', channelId: id, body: '', ...extra }
}

/** Registers a device key. Each of its steps drops the frames that came before it. */
export async function withMedia<Client extends TestClient>(client: Client) {
  const { secretKey, publicKey } = generateDeviceKeyPair()
  const pub = bytesToB64Url(publicKey)
  // The service's `keyId` and the secret key kept here are both needed to open what is wrapped for
  // this device.
  const { keyId = '' } = await answerOf(client, { type: 'device-key-register', pub }, 'device-key-registered')

  // Opens the channel key of an epoch, or creates it when the grant has no wrap. A new key is
  // committed with its check value and a wrap for each listed device. The second call then opens
  // the wrap from the service's answer, so the key returned is the one the service handed back,
  // not the local `key`.
  async function epochKey({ channelId, epoch, wrap, devices }: EpochGrant): Promise<EpochKey> {
    if (wrap) return { channelId, epoch, cmk: openCmkWrap(wrap, channelId, epoch, keyId, secretKey) }
    const key = { channelId, epoch, cmk: generateCmk() }
    const [kcv, wraps] = [await cmkKcv(key.cmk, channelId, epoch), await mintEpochWraps(key, devices)]
    const committed = await answerOf(
      client,
      { type: 'chan-epoch-commit', channelId, epoch, kcv, wraps },
      'chan-epoch-committed',
    )
    return epochKey({ channelId, epoch, devices, wrap: must(committed.wrap, 'wrap') })
  }

  /** Returns what a send of it must carry. */
  async function upload(ref: string, content: Uint8Array, options: UploadOptions = {}) {
    const request = uploadRequest(ref, content, options)
    const grant = await answerOf(client, request, 'media-upload-grant')
    const { mediaId, url } = must(grant.items[0], 'grant')
    // Taken from the request, so the attachment repeats exactly what was declared for the upload.
    const { kind = 'image', mime, bytes, sha256 } = must(request.items[0], 'item')
    // A grant without a url means nothing is uploaded and no new key is passed on; the attachment
    // still refers to the granted `mediaId`.
    const keyed = url ? [{ mediaId, keyEnvelope: await putEncrypted(url, mediaId, content) }] : []
    // Runs before the send, because `epochKey` may first have to commit a new epoch over this same
    // client.
    const keys = await sendKeysFor(grant, keyed, grant.epoch ? await epochKey(grant.epoch) : null)
    const attachment: AttachmentDescriptor = { mediaId, kind, mime, bytes, sha256, name: options.name ?? 'picture.png' }
    return { mediaId, url, attachment, extra: { attachments: [attachment], ...keys } }
  }

  async function post(ref: string, content: Uint8Array, options?: UploadOptions) {
    const uploaded = await upload(ref, content, options)
    const answers = await answersTo(client, sendFrame(ref, uploaded.extra))
    // Takes the first answer that carries a message object. The type check skips frames whose
    // `message` is something else, such as text; without a match, `must` gets undefined.
    const [message] = answers.flatMap((frame) =>
      'message' in frame && typeof frame.message === 'object' ? frame.message : [],
    )
    return { ...uploaded, answers, messageId: must(message, 'message').id }
  }

  /** Returns the content, or the reason of the refusal. */
  async function open(mediaId: string): Promise<Buffer | string> {
    const answers = await answersTo(client, { type: 'media-fetch', mediaId })
    const answer = must(
      answers.find((frame) => frame.type === 'media-url' || frame.type === 'media-unavailable'),
      'answer',
    )
    if (answer.type === 'media-unavailable') return answer.reason
    // The object may be served under another id than the one asked for. Key and content are both
    // opened with `servedAs`, which falls back to `mediaId`.
    const { url, servedAs = mediaId, wrap = '', epoch } = answer
    const key = epoch && (await epochKey({ ...epoch, devices: [] }))
    // Three ways to the content key, in this order: unsealed with the epoch's channel key, given
    // directly as an envelope, or unwrapped with this device's secret key.
    const keyEnvelope = key
      ? await openContentKeyToEnvelope(epoch.seal, key.cmk, key.channelId, key.epoch, servedAs)
      : (answer.keyEnvelope ?? openWrapToEnvelope(wrap, servedAs, keyId, secretKey))
    return decryptObject(new Uint8Array(await (await fetch(url)).arrayBuffer()), servedAs, keyEnvelope)
  }

  // The client's own members come first, so a name listed after them wins.
  return { ...client, keyId, pub, secretKey, epochKey, upload, post, open }
}
