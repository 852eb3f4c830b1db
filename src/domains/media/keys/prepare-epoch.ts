// The key to seal with in a channel. The first device that needs one in an epoch makes it, and the first commit wins.
import { errorText } from '../../../../shared/errors.ts'
import type { EpochGrant, ServerFrameOf } from '../../../../shared/frames/index.ts'
import type { EpochKey } from '../../../../shared/media/channel-keys.ts'
import type { MediaLink } from '../sync/link.ts'
import { createWaiters } from '../sync/waiters.ts'
import type { OwnKey } from './device-key.ts'
import { channelCrypto, type Epoch, type EpochKeys, epochKeyOf, type WrappedEpochKey } from './epoch-keys.ts'

type Committed = ServerFrameOf<'chan-epoch-committed'>
type Cmk = Promise<Uint8Array | null>

export function createEpochPreparation({ send, whenLive, clock }: MediaLink, keys: EpochKeys) {
  const commits = createWaiters<Committed | null>(clock, null)
  const wraps = createWaiters<WrappedEpochKey | null>(clock, null)

  /** An epoch that has a key: from this device's wrap, or from the one that another device is asked to make. */
  async function existingKey(own: OwnKey, offered: Epoch & { kcv: string }, wrap: string | undefined): Cmk {
    // From now on, since the wrap can arrive while the one at hand is being tried.
    const fresh = wraps.wait(epochKeyOf(offered))
    const held = wrap ? await keys.getEpochKey(own, { ...offered, wrap }) : ((await keys.cached(offered)) ?? 'none')
    if (typeof held !== 'string') return held
    const wrapped = await fresh
    const cmk = wrapped && (await keys.getEpochKey(own, wrapped))
    return cmk === 'bad' ? null : cmk
  }

  async function commit(own: OwnKey, { channelId, epoch, devices }: EpochGrant, cmk: Uint8Array) {
    const { cmkKcv, mintEpochWraps } = await channelCrypto()
    const minted = await mintEpochWraps({ channelId, epoch, cmk }, devices)
    const kcv = await cmkKcv(cmk, channelId, epoch)
    if (minted.length === 0 || own.isStale()) return null
    const answering = commits.waitAlone(epochKeyOf({ channelId, epoch }))
    send({ type: 'chan-epoch-commit', channelId, epoch, kcv, wraps: minted })
    const answer = await answering
    return answer && { ...answer, won: answer.accepted && answer.kcv === kcv }
  }

  async function newKey(own: OwnKey, grant: EpochGrant): Cmk {
    if (!(await whenLive())) return null
    const cmk = (await channelCrypto()).generateCmk()
    const answer = await commit(own, grant, cmk)
    if (answer?.won && !own.isStale()) {
      keys.keep(grant, cmk)
      return cmk
    }
    cmk.fill(0)
    return answer?.kcv && !own.isStale() ? existingKey(own, { ...grant, kcv: answer.kcv }, answer.wrap) : null
  }

  return {
    async prepare(own: OwnKey, grant: EpochGrant): Promise<EpochKey | null> {
      const { channelId, epoch, kcv, wrap } = grant
      try {
        const cmk = await (kcv ? existingKey(own, { channelId, epoch, kcv }, wrap) : newKey(own, grant))
        return cmk && !own.isStale() ? { channelId, epoch, cmk } : null
      } catch (error) {
        console.warn('[media] channel epoch key unavailable:', errorText(error))
        return null
      }
    },
    onCommitted: (frame: Committed) => commits.settle(epochKeyOf(frame), frame),
    onWrap: (wrapped: WrappedEpochKey) => wraps.settle(epochKeyOf(wrapped), wrapped),
    reset() {
      commits.giveUpAll()
      wraps.giveUpAll()
    },
  }
}
