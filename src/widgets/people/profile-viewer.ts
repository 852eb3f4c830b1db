// Every screen opens a person's card through one context, so that none of them holds the card itself.
import { createContext, useContext } from 'react'
import type { FriendRecord } from '../../../shared/frames/index.ts'
import { lazyScreen } from '../../ground/state/lazy-screen.tsx'

/** A person as far as the screen that opens the card knows them. */
export interface ProfileTarget extends Partial<FriendRecord> {
  userId: string
  displayName: string
  /** Set only by a member list: the community whose work data the card may show. */
  communityId?: string
  /** Runs when the card is dismissed, but not when one of its actions closes it. */
  onReturn?(): void
}

export interface ProfileViewer {
  openProfile(target: ProfileTarget): void
  openReport(target: ProfileTarget): void
  openSecret?(userId: string): void
}

const ProfileViewerContext = createContext<ProfileViewer>({ openProfile() {}, openReport() {} })

export const ProfileViewerProvider = ProfileViewerContext.Provider

export const useProfileViewer = (): ProfileViewer => useContext(ProfileViewerContext)

export const ProfileCard = lazyScreen(() => import('./profile/ProfileCard.tsx').then((m) => m.ProfileCard))
export const ReportModal = lazyScreen(() => import('./ReportModal.tsx').then((m) => m.ReportModal))
