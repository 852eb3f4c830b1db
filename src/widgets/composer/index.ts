// Brings the editor library with it: import this room only from screens that load on first use.
export { MessageComposer } from './MessageComposer.tsx'
export type { MentionCandidate, MessageComposerProps, SlashHost } from './types.ts'
