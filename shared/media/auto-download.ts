// What downloads without a tap.
import { MAX_MEDIA_IMAGE_BYTES, MAX_NOTE_BYTES } from '../limits.ts'
import { isKnownAttachmentKind, NOTE_ATTACHMENT_KINDS } from './attachments.ts'

export type AutoDownloadCategory = 'photo' | 'video' | 'file' | 'update'
type Network = 'wifi' | 'mobile'
type Policy = Record<Network, Record<AutoDownloadCategory, boolean>>

export const DEFAULT_AUTO_DOWNLOAD_FROM_FRIENDS = true

export const DEFAULT_AUTO_DOWNLOAD_POLICY: Policy = {
  wifi: { photo: true, video: false, file: false, update: true },
  mobile: { photo: true, video: false, file: false, update: false },
}

/** Notes, and the person's own small items, count as pictures. No client records a larger note. */
export function streamedAutoDownloadKind(
  item: { kind: string; bytes: number },
  senderId: string,
  selfId: string | null | undefined,
): AutoDownloadCategory {
  // Notes are settled first, so a person's own oversized note is a 'file' and doesn't reach the
  // more generous check for own items below.
  if (isKnownAttachmentKind(item, NOTE_ATTACHMENT_KINDS)) return item.bytes <= MAX_NOTE_BYTES ? 'photo' : 'file'
  // Before the own id is known, selfId is null or undefined and equals no sender, so the item is
  // judged by its kind.
  if (senderId === selfId && item.bytes <= MAX_MEDIA_IMAGE_BYTES) return 'photo'
  return item.kind === 'video' ? 'video' : 'file'
}

interface AutoDownloadQuestion {
  enabled: boolean
  policy: Policy
  network: Network
  category: AutoDownloadCategory
  selfId: string | null | undefined
  senderId: string
  isFriend(userId: string): boolean
}

/**
 * The switch, the policy for this network and the sender must all agree. Under the default policy,
 * a friend's video is refused on wifi as well as on mobile. Own items skip the friend check, and
 * isFriend is asked last, once the rest has passed.
 */
export function autoDownloadAllowed(question: AutoDownloadQuestion): boolean {
  const { enabled, policy, network, category, selfId, senderId, isFriend } = question
  return enabled && policy[network][category] && (senderId === selfId || isFriend(senderId))
}
