import { useEffect, useMemo } from 'react'
import { DEFAULT_CHAT_APPEARANCE, loadChatAppearance, saveChatAppearance, useStored } from '../../ground/prefs/index.ts'
import { patched } from '../../ground/state/records.ts'
import { applyChatAppearance } from './document.ts'

export type ChatAppearanceApi = ReturnType<typeof useChatAppearance>

export function useChatAppearance() {
  const [prefs, set] = useStored(loadChatAppearance, saveChatAppearance)
  useEffect(() => applyChatAppearance(prefs), [prefs])
  return useMemo(
    () => ({
      prefs,
      set,
      reset: () => set(DEFAULT_CHAT_APPEARANCE),
      isCustomized: patched(prefs, DEFAULT_CHAT_APPEARANCE) !== prefs,
    }),
    [prefs, set],
  )
}
