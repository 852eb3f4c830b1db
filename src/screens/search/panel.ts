import { laterScreen } from '../../ground/state/later.ts'

export const GlobalSearchPanel = laterScreen<{
  selfId: string
  onClose(): void
  /** `tag` is the notification tag of the hit's conversation. */
  onOpen(tag: string, messageId: string): void
}>()
