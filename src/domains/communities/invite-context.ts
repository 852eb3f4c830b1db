import { createContext, useContext } from 'react'

interface InviteContextValue {
  /** The web address that invite links are built on. */
  inviteBase: string
  openCommunity(communityId: string): void
}

export const InviteProvider = createContext<InviteContextValue>({ inviteBase: '', openCommunity() {} })
export const useInvite = () => useContext(InviteProvider)
