import type { ConversationMute, ConversationSummary } from '../../../shared/frames/index.ts'
import type { Send } from '../../ground/gateway/slice.ts'

export interface ConversationActions {
  hideConvo(convoId: string): void
  unhideConvo(convoId: string): void
  /** `mutedUntil` 0 ends the mute. */
  setConvoMute(convoId: string, mutedUntil: number): void
}

export interface ConversationsState {
  /** Null until the server has sent it. */
  conversationList: readonly ConversationSummary[] | null
  /** The conversations that were opened or closed here before the server, when it sent the list, had heard of it. */
  untold: ReadonlySet<string>
}

export type ConversationsApi = ConversationsState & ConversationActions

/** Where this device keeps its mutes. */
export interface MuteSink {
  applyAll(mutes: readonly ConversationMute[] | undefined): void
  applyOne(convoId: string, mutedUntil: number): void
  /** Registers the function that tells the server of a mute set here; returns the function that unregisters it. */
  register(sendMute: ConversationActions['setConvoMute']): () => void
}

export interface ConversationSyncOptions {
  send: Send
  muteSink?: MuteSink
}
