import { isolate } from '../../../../shared/bidi.ts'
import type { GroupMember } from '../../../domains/groups/index.ts'
import type { ByKey } from '../../../ground/state/records.ts'
import { isPresent } from '../../../ground/ui/identity/index.ts'
import { typingLabel } from '../../../widgets/thread/index.ts'

type Members = readonly GroupMember[]

const NAMES_IN_CALL_LABEL = 2

export function memberCountLabel(members: Members, presenceLive: boolean): string {
  if (presenceLive) return `${members.filter(({ status }) => isPresent(status)).length} of ${members.length} online`
  return members.length === 1 ? '1 member' : `${members.length} members`
}

export const groupTypingLabel = (members: Members, typing: ByKey<boolean>, selfId: string): string =>
  typingLabel(members.filter(({ userId }) => userId !== selfId && typing[userId]).map(({ displayName }) => displayName))

/** Null while nobody else is in the group's call. */
export function groupCallLabel(participantIds: readonly string[], members: Members, selfId: string): string | null {
  const others = participantIds.filter((id) => id !== selfId)
  if (others.length === 0) return null
  const nameOf = (id: string) => isolate(members.find(({ userId }) => userId === id)?.displayName ?? 'Someone')
  const named = others.slice(0, NAMES_IN_CALL_LABEL).map(nameOf).join(', ')
  const more = others.length > NAMES_IN_CALL_LABEL ? ` +${others.length - NAMES_IN_CALL_LABEL}` : ''
  return `${named}${more} ${others.length === 1 ? 'is' : 'are'} in a call`
}

export const groupCallButtonLabel = (label: string, callOn: boolean): string =>
  callOn ? `Join the call in ${isolate(label)}` : `Start a call in ${isolate(label)} (it doesn't ring)`

export const leaveGroupConfirm = (label: string) => ({
  title: `Leave ${isolate(label)}?`,
  body: "You'll stop receiving this group's messages and need to be re-invited to rejoin.",
  confirmLabel: 'Leave',
})
