import type { ClientFrame, UserRecord } from '../../../shared/frames/index.ts'
import type { Subject } from '../../ground/gateway/revision.ts'

/** Switched there and back by another device, it is as it was, and yet decided anew. */
const switchOf = (wanted: boolean, enabled = true, setAt?: number): Subject =>
  enabled === wanted ? { enabled } : { enabled, setAt }

/** What the account holds now of that which the frame sets; undefined when the frame sets nothing of it. */
export function ownSetting(self: UserRecord, frame: ClientFrame): Subject | undefined {
  switch (frame.type) {
    case 'profile-update':
      return { displayName: self.displayName }
    case 'set-bio':
      return { bio: self.bio ?? '' }
    case 'set-avatar-accent':
      return { accent: self.avatarAccent ?? null }
    case 'set-custom-status':
      // One with an end counts as none: that it ran out meanwhile was nobody's decision.
      return { status: self.customStatus?.expiresAt === null ? self.customStatus : null }
    case 'set-scheduling-zone':
      return { zone: self.schedulingZone ?? null }
    case 'set-read-receipts':
      return switchOf(frame.enabled, self.readReceipts, self.readReceiptsSetAt)
    case 'set-share-last-seen':
      return switchOf(frame.enabled, self.shareLastSeen, self.shareLastSeenSetAt)
    default:
      return undefined
  }
}
