// What holds for a company as a whole: its planning horizon, its own today, and frames for all its members.
import type { ServerFrame } from '../../shared/frames/index.ts'
import { SCHEDULE_HORIZON_DEFAULT_DAYS } from '../../shared/time/limits.ts'
import { type Access, presentIn } from '../communities/access.ts'
import { audit } from '../communities/audit.ts'
import { changeCommunity } from '../communities/changes.ts'
import { type Community, communities } from '../communities/records.ts'
import type { Context } from '../core/context.ts'
import { callersOf } from '../core/peers.ts'
import type { Frozen } from '../store/frozen.ts'
import { updateRow } from '../store/table.ts'
import { personOf } from './person.ts'
import type { Asker } from './rights.ts'

export const horizonOf = (community: Community): number =>
  community.scheduleHorizonDays ?? SCHEDULE_HORIZON_DEFAULT_DAYS

/** A company has no zone of its own, so it goes by its owner's. */
export const companyToday = (ctx: Context, { id, ownerId }: Community): string =>
  personOf(ctx, { communityId: id, userId: ownerId }).today

export function setPolicy(ctx: Context, actor: Access, fields: Partial<Community>, detail: string): void {
  const { id } = actor.community
  changeCommunity(ctx, id, () => updateRow(communities(ctx), id, fields))
  audit(ctx, actor, 'time.policy', {}, detail)
}

export function tellEveryone(ctx: Context, communityId: string, frame: Frozen<ServerFrame>, except?: Asker): void {
  for (const { userId } of presentIn(ctx, communityId))
    for (const { send } of callersOf(ctx, userId)) if (send !== except?.reply) send(frame)
}

/** Only the writing connection gets the nonce: a client keeps few, and those of others would push its own out. */
export function confirmToEveryone(ctx: Context, writer: Asker, frame: Frozen<ServerFrame>, appliedNonce: string): void {
  tellEveryone(ctx, writer.communityId, frame, writer)
  writer.reply(Object.assign({ appliedNonce }, frame))
}
