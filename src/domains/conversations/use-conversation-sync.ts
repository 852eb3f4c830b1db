import { useEffect } from 'react'
import type { Slice } from '../../ground/gateway/slice.ts'
import { useLatest, useSameRecord } from '../../ground/state/latest.ts'
import { useOnce, useStore } from '../../ground/state/store.ts'
import { createConversationSync } from './conversation-sync.ts'
import type { ConversationSyncOptions, ConversationsApi } from './types.ts'

export function useConversationSync(options: ConversationSyncOptions): Slice<ConversationsApi> {
  const latest = useLatest(options)
  const { list, actions, ...slice } = useOnce(() => createConversationSync(() => latest.current))
  const { muteSink } = options
  useEffect(() => muteSink?.register(actions.setConvoMute), [muteSink, actions])
  return { ...slice, api: useSameRecord({ conversationList: useStore(list), ...actions }) }
}
