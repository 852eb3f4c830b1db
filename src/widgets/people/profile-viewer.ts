// Every screen opens a person's card through one context, so that none of them holds the card itself.
import { createContext, useContext } from 'react'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import type { CallKind } from '../../domains/calls/index.ts'
import { laterScreen } from '../../ground/state/later.ts'

/** A person as far as the screen that opens the card knows them. */
export type ProfileTarget = Pick<FriendRecord, 'userId' | 'displayName'> & Partial<FriendRecord>

export interface ProfileViewer {
  openProfile(target: ProfileTarget): void
  openReport(target: ProfileTarget): void
  openSecret?(userId: string): void
}

const ProfileViewerContext = createContext<ProfileViewer>({ openProfile() {}, openReport() {} })

export const ProfileViewerProvider = ProfileViewerContext.Provider

export const useProfileViewer = (): ProfileViewer => useContext(ProfileViewerContext)

export const ProfileCard = laterScreen<{
  userId: string
  /** Shown until the profile has arrived. */
  fallback: ProfileTarget
  selfId: string | null
  muted: boolean
  onClose(): void
  onMessage(): void
  onCall?(kind: CallKind): void
  onMute(): void
  onBlock(): void
  onReport(): void
  onUnfriend(): void
}>()

export const ReportModal = laterScreen<{ displayName: string; onSubmit(reason: string): void; onClose(): void }>()

/** `openProfile`, or none while there is no card to open. */
export function useOpenProfile(): ProfileViewer['openProfile'] | undefined {
  const { openProfile } = useProfileViewer()
  return ProfileCard ? openProfile : undefined
}
