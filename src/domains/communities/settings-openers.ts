// Lets any screen open a community's settings without knowing where that page is mounted.
import { type ByKey, without } from '../../ground/state/records.ts'
import { createStore } from '../../ground/state/store.ts'

export interface CommunitySettingsTarget {
  tab: string
  /** The id of the row to jump to. */
  jump?: string
  /** Runs when the page closes. */
  onReturn?(): void
}

type Opener = (target: CommunitySettingsTarget) => void

const openers = createStore<ByKey<Opener>>({})

/** Replaces an earlier opener. Returns the function that removes this one, unless it was replaced in turn. */
export function registerCommunitySettingsOpener(communityId: string, open: Opener): () => void {
  openers.update((held) => ({ ...held, [communityId]: open }))
  return () => openers.update((held) => ({ ...(held[communityId] === open ? without(held, communityId) : held) }))
}

export const subscribeCommunitySettingsOpeners = openers.subscribe

export const canOpenCommunitySettings = (communityId: string): boolean => openers.get()[communityId] !== undefined

/** Returns whether there was an opener. */
export function openCommunitySettings(communityId: string, target: CommunitySettingsTarget): boolean {
  const open = openers.get()[communityId]
  open?.(target)
  return open !== undefined
}
