import { useMemo, useSyncExternalStore } from 'react'
import { createStore } from '../../ground/state/store.ts'
import { readDraft, watchDraft, writeDraft } from './store.ts'

const draftAt = (key: string, persist: boolean) => ({
  get: () => readDraft(key, persist),
  set: (text: string) => writeDraft(key, text, persist),
  subscribe: (listener: () => void) => watchDraft(key, listener),
})

/** Only the component that calls this redraws as the draft changes. Without a key, the text is that component's own. */
export function useDraft(key: string | undefined, persist = true): [text: string, setText: (text: string) => void] {
  const draft = useMemo(() => (key === undefined ? createStore('') : draftAt(key, persist)), [key, persist])
  return [useSyncExternalStore(draft.subscribe, draft.get), draft.set]
}
