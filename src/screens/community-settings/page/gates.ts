/*
 * Turns the record, the member's rights and the server's features into named yes-or-no gates,
 * which decide what the settings page opens. The `Gate` type is derived from the returned object,
 * so a new gate can be named as soon as it is added there, and a misspelt one does not compile.
 */
import { featureOff } from '../../../../shared/communities/features.ts'
import type { CommunityRecord, ServerFeatures } from '../../../../shared/frames/index.ts'
import type { ChannelPermFlags } from '../../../../shared/permissions.ts'

export function communitySettingsGates(
  community: CommunityRecord,
  selfId: string,
  perms: ChannelPermFlags,
  features: ServerFeatures,
) {
  // A flag counts only when it is exactly `true`, so a feature the server does not mention is off.
  const offers = (...flags: (keyof ServerFeatures)[]) => flags.every((flag) => features[flag] === true)
  const { canManageCommunity, canManageLeave } = perms
  // A gate that names two features needs both: with `leaveBuckets` on and `leaveCarry` off,
  // `manageLeaveBuckets` is false. `owner` compares ids, so no set of rights can open it.
  return {
    manage: canManageCommunity,
    // While invites are off nobody has the right, but a manager must still reach the paused links.
    invite: perms.canInvite || (canManageCommunity && featureOff(community.disabledFeatures, 'invites')),
    manageRoles: perms.canManageRoles,
    viewAudit: perms.canViewAudit,
    viewBans: perms.canKick || perms.canBan,
    owner: community.ownerId === selfId,
    manageSchedule: perms.canManageSchedule,
    leaveSettings: canManageLeave,
    manageLeave: canManageLeave,
    manageLeaveCarry: canManageLeave && offers('leaveCarry'),
    manageLeaveExpiry: canManageLeave && offers('leaveCarry', 'leavePayouts'),
    manageLeaveBuckets: canManageLeave && offers('leaveCarry', 'leaveBuckets'),
    manageSickRetention: canManageLeave && offers('sickRetention'),
    manageLeavePayroll: canManageLeave && offers('leavePayroll'),
    manageWorkLocations: canManageCommunity && offers('workLocations'),
    manageWorkLimit: canManageLeave && offers('workLocations', 'workLimits'),
    manageOffices: perms.canManageOrg && offers('workLocations'),
  }
}

export type CommunitySettingsGates = ReturnType<typeof communitySettingsGates>
export type Gate = keyof CommunitySettingsGates | 'always'

/**
 * "always" has to be tested first, because it is not a key of `gates` and looking it up would give
 * undefined.
 */
export const gateAllows = (gates: CommunitySettingsGates, gate: Gate = 'always'): boolean =>
  gate === 'always' || gates[gate]
