// What a test does to the service without a client: seeding it, steering it and reading its state.

import type { Context } from '../../core/context.ts'
import { accountControls } from './accounts.ts'
import { botControls } from './bots.ts'
import { channelControls, communityControls, roleControls } from './communities.ts'
import { diagnosticsControls } from './diagnostics.ts'
import { dmControls } from './dms.ts'
import { eventControls } from './events.ts'
import { friendControls } from './friends.ts'
import { groupControls } from './groups.ts'
import { mediaControls } from './media.ts'
import { roomControls } from './rooms.ts'
import { secretControls } from './secret.ts'
import { settingsControls } from './settings.ts'
import { timeControls } from './time.ts'
import { updateControls } from './updates.ts'

export type Controls = ReturnType<typeof createControls>

/** Makes each control one transaction, as a frame is. */
function withTransactions<Group extends Record<string, (...args: never[]) => unknown>>(
  ctx: Context,
  controls: Group,
): Group {
  const wrapped = Object.entries(controls).map(([name, control]) => [
    name,
    (...args: never[]) => ctx.store.transact(() => control(...args)),
  ])
  return Object.fromEntries(wrapped)
}

/** A new domain is one more line here. */
export const createControls = (ctx: Context) =>
  withTransactions(ctx, {
    ...settingsControls(ctx),
    ...accountControls(ctx),
    ...friendControls(ctx),
    ...dmControls(ctx),
    ...secretControls(ctx),
    ...groupControls(ctx),
    ...communityControls(ctx),
    ...roleControls(ctx),
    ...channelControls(ctx),
    ...eventControls(ctx),
    ...timeControls(ctx),
    ...botControls(ctx),
    ...roomControls(ctx),
    ...mediaControls(ctx),
    ...updateControls(ctx),
    ...diagnosticsControls(ctx),
  })
