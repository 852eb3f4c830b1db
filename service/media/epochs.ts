// A channel's attachments are sealed under one key for each epoch. An epoch ends when one of its devices is out.
import type { ClientFrameOf, EpochGrant, MediaDevice } from '../../shared/frames/index.ts'
import { isCmkWrapShape, isEpochNumber, isKcvShape } from '../../shared/media/wrap-formats.ts'
import type { Seat } from '../chat/kinds.ts'
import { id, listOf, shaped } from '../core/check.ts'
import type { Context } from '../core/context.ts'
import { type Domain, on } from '../core/domain.ts'
import type { Caller } from '../core/peers.ts'
import { updateRow } from '../store/table.ts'
import { devicesAt, seatInThread } from './access.ts'
import { textThat, wrapsOf } from './checks.ts'
import { type Epoch, epochId, epochs, epochsOf } from './epoch-records.ts'
import { connectedHolders, replaceBadWrap, seekWrap, takeWrap } from './key-asks.ts'
import { deviceKeys, slotOf, storeWraps } from './keyring.ts'

type Commit = Omit<ClientFrameOf<'chan-epoch-commit'>, 'type'>
type PassedKey = ClientFrameOf<'chan-epoch-wrap'>['items'][number]

/** A sender who can't get the key now starts a new epoch too, and doesn't wait for someone to come online. */
function canGoOn(ctx: Context, row: Epoch, devices: readonly MediaDevice[], keyId: string): boolean {
  if (!row.kcv) return true
  const present = new Set(devices.map((device) => device.keyId))
  if (!row.keyIds.every((each) => present.has(each))) return false
  const secretId = epochId(row.channelId, row.epoch)
  if (slotOf(ctx, secretId, keyId)?.wrap) return true
  return connectedHolders(ctx, secretId).length > 0 && seekWrap(ctx, secretId, keyId)
}

/** The epoch under which that device must seal now. */
export function grantEpoch(ctx: Context, channelId: string, devices: MediaDevice[], keyId: string): EpochGrant {
  const last = epochsOf(ctx, channelId).at(-1)
  const row: Epoch =
    last && canGoOn(ctx, last, devices, keyId) ? last : { channelId, epoch: (last?.epoch ?? -1) + 1, keyIds: [] }
  const { epoch, kcv } = row
  const makerKeyIds = [...new Set(row.makerKeyIds).add(keyId)]
  epochs(ctx).set(epochId(channelId, epoch), kcv ? row : { ...row, makerKeyIds })
  return {
    channelId,
    epoch,
    kcv,
    wrap: slotOf(ctx, epochId(channelId, epoch), keyId)?.wrap,
    devices: kcv ? [] : devices,
  }
}

/** A device that has left since the grant gets no wrap, and the committer must keep one for itself. */
function adoptKey(ctx: Context, seat: Seat, keyId: string, { channelId, epoch, kcv, wraps }: Commit): boolean {
  const present = new Set(devicesAt(ctx, seat).map((device) => device.keyId))
  const kept = wraps.filter((each) => present.has(each.keyId))
  const keyIds = [...new Set(kept.map((each) => each.keyId))]
  if (!keyIds.includes(keyId)) return false
  updateRow(epochs(ctx), epochId(channelId, epoch), { kcv, keyIds })
  storeWraps(ctx, epochId(channelId, epoch), kept)
  return true
}

/** The first commit wins, of those who were asked for one: a mere reader could else keep the key from everybody. */
function commit(ctx: Context, caller: Caller, frame: Commit) {
  const { channelId, epoch } = frame
  const secretId = epochId(channelId, epoch)
  const answer = { type: 'chan-epoch-committed', channelId, epoch } as const
  const [row, seat] = [epochs(ctx).get(secretId), seatInThread(ctx, caller.userId, channelId)]
  const keyId = deviceKeys(ctx).get(caller.sessionId)?.keyId
  if (!row || !seat || !keyId) return caller.send({ ...answer, accepted: false })

  const accepted = !row.kcv && row.makerKeyIds?.includes(keyId) === true && adoptKey(ctx, seat, keyId, frame)
  const [kcv, wrap] = [epochs(ctx).get(secretId)?.kcv, slotOf(ctx, secretId, keyId)?.wrap]
  caller.send({ ...answer, accepted, kcv, wrap })
  if (kcv && !wrap) seekWrap(ctx, secretId, keyId)
}

function passKey(ctx: Context, caller: Caller, { channelId, epoch, forKeyId, wrap }: PassedKey) {
  const secretId = epochId(channelId, epoch)
  const row = epochs(ctx).get(secretId)
  if (!row?.kcv) return
  takeWrap(ctx, caller, secretId, forKeyId, wrap)?.send({
    type: 'chan-epoch-key',
    channelId,
    epoch,
    kcv: row.kcv,
    wrap,
  })
  const isNewHolder = slotOf(ctx, secretId, forKeyId)?.wrap && !row.keyIds.includes(forKeyId)
  if (isNewHolder) updateRow(epochs(ctx), secretId, { keyIds: [...row.keyIds, forKeyId] })
}

const EPOCH = { channelId: id, epoch: isEpochNumber }
const wrap = textThat(isCmkWrapShape)

export const channelEpochs: Domain = {
  features: { mediaEpochs: true },
  frames: [
    on('chan-epoch-commit', { ...EPOCH, kcv: textThat(isKcvShape), wraps: wrapsOf(wrap) }, commit),
    on(
      'chan-epoch-wrap',
      { items: listOf(shaped<PassedKey>({ ...EPOCH, forKeyId: id, wrap })) },
      (ctx, caller, { items }) => {
        for (const passed of items) passKey(ctx, caller, passed)
      },
    ),
    on('chan-epoch-bad', EPOCH, (ctx, caller, { channelId, epoch }) => {
      replaceBadWrap(ctx, caller, epochId(channelId, epoch))
    }),
  ],
}
