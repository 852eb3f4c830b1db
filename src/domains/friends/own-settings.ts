import type { ClientFrame, CustomStatus, UserRecord } from '../../../shared/frames/index.ts'
import type { SettingValues } from '../../../shared/outbox.ts'
import { namedIn, type Setting } from '../../ground/gateway/revision.ts'

type Own = [label: string, sets: SettingValues, held: SettingValues]

/** One with an end counts as none, unless it is the wanted one: that it ran out meanwhile was nobody's decision. */
function lastingStatus(held: CustomStatus | null | undefined, wanted: CustomStatus | null): CustomStatus | null {
  if (held && held.text === wanted?.text && held.emoji === wanted.emoji && held.expiresAt === wanted.expiresAt)
    return wanted
  return held?.expiresAt === null ? held : null
}

/** The one after the name in the person's handle. */
export const numberOf = ({ username }: UserRecord): string | undefined => username.split('#').at(-1)

/** What the person calls it, what the frame sets of it, and what the account holds. */
function ownValues(self: UserRecord, frame: ClientFrame): Own | undefined {
  switch (frame.type) {
    case 'profile-update': {
      const { displayName, discriminator } = frame
      const held = { displayName: self.displayName, discriminator: numberOf(self) }
      return ['Display name', namedIn({ displayName, discriminator }), held]
    }
    case 'set-bio':
      return ['Bio', { bio: frame.bio.trim() }, { bio: self.bio ?? '' }]
    case 'avatar-commit':
      return ['Picture', { avatarUrl: 'uploaded' }, { avatarUrl: self.avatarUrl }]
    case 'avatar-clear':
      return ['Picture', { avatarUrl: undefined }, { avatarUrl: self.avatarUrl }]
    case 'set-avatar-accent':
      return ['Avatar colour', { accent: frame.accent }, { accent: self.avatarAccent ?? null }]
    case 'set-custom-status':
      return ['Status', { status: frame.status }, { status: lastingStatus(self.customStatus, frame.status) }]
    case 'set-scheduling-zone':
      return ['Time zone', { zone: frame.zone }, { zone: self.schedulingZone ?? null }]
    case 'set-read-receipts': {
      const held = { enabled: self.readReceipts ?? true, setAt: self.readReceiptsSetAt }
      return ['Read receipts', { enabled: frame.enabled }, held]
    }
    case 'set-share-last-seen': {
      const held = { enabled: self.shareLastSeen ?? true, setAt: self.shareLastSeenSetAt }
      return ['Last seen', { enabled: frame.enabled }, held]
    }
    default:
      return undefined
  }
}

const NOBODY: UserRecord = { id: '', username: '', displayName: '' }

/** The setting of the own account that the frame changes. The server sends the account with every login. */
export function ownSetting(self: UserRecord | undefined, frame: ClientFrame): Setting | undefined {
  const own = ownValues(self ?? NOBODY, frame)
  if (!own) return undefined
  const [label, sets, held] = own
  const isUntold = frame.type === 'avatar-commit'
  return { key: frame.type, sets, held: self && held, isFresh: self !== undefined, isUntold, labelOf: () => label }
}
