import type { ClientFrame, UserRecord } from '../../../shared/frames/index.ts'
import type { Subject } from '../../ground/gateway/revision.ts'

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
      return { enabled: self.readReceipts ?? true }
    case 'set-share-last-seen':
      return { enabled: self.shareLastSeen ?? true }
    default:
      return undefined
  }
}
