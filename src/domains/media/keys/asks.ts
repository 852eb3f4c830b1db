// The server asks this device to pass keys on to devices that have no wrap of them.
import type { EpochKeyAsk, MediaKeyAsk } from '../../../../shared/frames/index.ts'
import type { Send } from '../../../ground/gateway/slice.ts'
import type { OwnKey } from './device-key.ts'
import { channelCrypto, type EpochKeys } from './epoch-keys.ts'

/**
 * One at a time; each waits for work outside the page's thread, so a long list blocks nothing. The first answer goes
 * out at once, so that the first asker doesn't wait for the whole list. Failures are skipped.
 */
async function answerAll<Ask, Answer>(
  own: OwnKey,
  asks: readonly Ask[],
  answerOne: (ask: Ask) => Promise<Answer | null>,
  sendAnswers: (answers: Answer[]) => void,
) {
  const later: Answer[] = []
  for (const [at, ask] of asks.entries()) {
    const answer = await answerOne(ask).catch(() => null)
    if (own.isStale()) return
    if (answer && at === 0) sendAnswers([answer])
    else if (answer) later.push(answer)
  }
  if (later.length > 0) sendAnswers(later)
}

export function answerKeyAsks(own: OwnKey, asks: readonly MediaKeyAsk[], send: Send) {
  const answer = async ({ mediaId, ownWrap, forKeyId, forPub }: MediaKeyAsk) => ({
    mediaId,
    forKeyId,
    wrap: await own.host.rewrap(mediaId, own.keyId, ownWrap, forKeyId, forPub),
  })
  return answerAll(own, asks, answer, (items) => send({ type: 'media-key-wrap', items }))
}

export function answerEpochAsks(own: OwnKey, asks: readonly EpochKeyAsk[], send: Send, keys: EpochKeys) {
  async function answer({ channelId, epoch, kcv, ownWrap, forKeyId, forPub }: EpochKeyAsk) {
    const cmk = await keys.getEpochKey(own, { channelId, epoch, kcv, wrap: ownWrap })
    const { parseDevicePub, cmkWrapForDevice } = await channelCrypto()
    const pub = parseDevicePub(forPub)
    if (!cmk || cmk === 'bad' || !pub) return null
    return { channelId, epoch, forKeyId, wrap: await cmkWrapForDevice(cmk, channelId, epoch, forKeyId, pub) }
  }
  return answerAll(own, asks, answer, (items) => send({ type: 'chan-epoch-wrap', items }))
}
