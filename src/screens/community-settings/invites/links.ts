import { inviteSpent } from '../../../../shared/communities/invites.ts'
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../../../shared/days.ts'
import type { CommunityInviteLink } from '../../../../shared/frames/index.ts'
import { plural } from '../../../../shared/text.ts'

export const PREPARING = 'Preparing an invite link…'

export const linkOf = (inviteBase: string, code: string): string => `${inviteBase}/invite/${code}`

/** Among links of the same age, the first. */
export const newestUsableLink = (links: readonly CommunityInviteLink[], now: number): CommunityInviteLink | undefined =>
  links.filter((link) => !inviteSpent(link, now)).sort((a, b) => b.createdAt - a.createdAt)[0]

export const usesLabel = ({ uses, maxUses }: CommunityInviteLink): string =>
  maxUses === undefined ? plural(uses, 'use') : `${uses} / ${maxUses} uses`

export function expiryLabel(expiresAt: number | undefined, now = Date.now()): string {
  if (expiresAt === undefined) return 'Never expires'
  const left = expiresAt - now
  if (left <= 0) return 'Expired'
  if (left >= DAY_MS) return `Expires in ${plural(Math.floor(left / DAY_MS), 'day')}`
  if (left >= HOUR_MS) return `Expires in ${plural(Math.floor(left / HOUR_MS), 'hour')}`
  return `Expires in ${Math.max(1, Math.floor(left / MINUTE_MS))} min`
}
