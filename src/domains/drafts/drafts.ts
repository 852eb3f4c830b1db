import { useSyncExternalStore } from 'react'
import { type ByKey, withKey, without } from '../../ground/state/records.ts'
import { createStore } from '../../ground/state/store.ts'

/** For the life of the page. Every key names its account, so nobody finds another's words. */
const drafts = createStore<ByKey<string>>({})

/** `conversation` is "dm:<friendId>" or the like. */
export const accountDraftKey = (selfId: string, conversation: string): string => `u:${selfId}:${conversation}`

/** What is written in a conversation and not yet sent. Only the component that calls this redraws as it changes. */
export function useDraft(key: string): [text: string, setText: (text: string) => void] {
  const text = useSyncExternalStore(drafts.subscribe, () => drafts.get()[key] ?? '')
  return [text, (next) => drafts.update((all) => (next ? withKey(all, key, next) : without(all, key)))]
}
