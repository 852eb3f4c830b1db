import type { Context } from '../core/context.ts'
import type { Frozen } from '../store/frozen.ts'
import { orderedIndex } from '../store/indexes.ts'
import { storedTable } from '../store/table.ts'
import { forgetSecret } from './keyring.ts'

export type Epoch = Frozen<{
  channelId: string
  epoch: number
  /** Absent until a device has committed the epoch's key. */
  kcv?: string
  /** Every device that may know the key. */
  keyIds: string[]
  /** The devices that were granted the epoch while it had no key. Only they may commit one. */
  makerKeyIds?: string[]
}>

/** Also the id of the epoch's secret. */
export const epochId = (channelId: string, epoch: number): string => `${channelId}:${epoch}`

export const epochs = storedTable<Epoch>('channel-epochs')
export const epochsOf = orderedIndex(
  epochs,
  ({ channelId }) => channelId,
  ({ epoch }) => epoch,
)

export function forgetEpochs(ctx: Context, channelId: string): void {
  for (const { epoch } of [...epochsOf(ctx, channelId)]) {
    forgetSecret(ctx, epochId(channelId, epoch))
    epochs(ctx).delete(epochId(channelId, epoch))
  }
}
