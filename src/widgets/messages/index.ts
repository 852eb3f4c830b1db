export { quickReactions } from './actions/reactions.ts'
export { authorLabel, needsBotMark } from './authors.ts'
export { LinkMenuProvider } from './content/LinkMenuProvider.tsx'
export { MessageContent } from './content/MessageContent.tsx'
export * from './dropped-attachments.ts'
export { HeaderSubline } from './HeaderSubline.tsx'
export { MessageBubble } from './MessageBubble.tsx'
export {
  type PendingBubble,
  pendingBubbles,
  pendingNonceOf,
  pendingRowProps,
  pendingRowStatus,
  usePendingActions,
  useRowKeys,
  WAITING_FOR_CONNECTION,
} from './pending-rows.ts'
export { isEditable } from './row/facts.ts'
export { SeenByRow } from './SeenByRow.tsx'
export { ThreadScrollHoldContext } from './scroll-hold.ts'
export { snippetOf } from './snippet.ts'
export type * from './types.ts'
