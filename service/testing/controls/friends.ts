/*
 * Makes two people friends by their ids, and lists the stored user reports.
 */
import type { Context } from '../../core/context.ts'
import { befriend, userReports } from '../../friends/friends.ts'

export const friendControls = (ctx: Context) => ({
  makeFriends: (userId: string, otherId: string) => befriend(ctx, userId, otherId),
  userReports: () => [...userReports(ctx).values()],
})
