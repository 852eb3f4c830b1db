import type { ReactNode, Ref } from 'react'
import type { CommandArg, CommandRecent, MentionEntry } from '../../../shared/frames/index.ts'
import type { CommandStatus, InvokeOutcome, SlashEntry } from '../../domains/commands/index.ts'
import type { NotesHost } from './notes/index.ts'
import type { ComposerAttach, ComposerMedia } from './tray/types.ts'

export interface MentionCandidate extends MentionEntry {
  avatarAccent?: string
  avatarUrl?: string | null
}

interface SubmitExtra {
  /** Absent when nobody is mentioned. */
  mentions?: MentionEntry[]
}

/** The slash commands of a channel. */
export interface SlashHost {
  entries: readonly SlashEntry[]
  recents: readonly CommandRecent[]
  status?: CommandStatus
  /** Someone began to type a command. */
  onOpen(): void
  onInvoke(entry: SlashEntry, args: CommandArg[]): Promise<InvokeOutcome>
  /**
   * The command wasn't sent: its text belongs back into the draft, unless that was written in since. Returns whether it
   * is there. The composer may be gone by then.
   */
  onPutBack(text: string): boolean
  onDismissStatus(): void
}

export interface MessageComposerProps {
  /** The host owns the text: it sends its own `value`, and clears it afterwards. */
  value: string
  onChange(text: string): void
  /** Never for a text that is too long or a command, nor for a blank one without a ready attachment. */
  onSubmit(extra: SubmitExtra): void
  /** Also the field's accessible name. */
  placeholder?: string
  maxLength?: number
  autoFocus?: boolean
  sendLabel?: 'Send' | 'Save'
  mentionCandidates?: readonly MentionCandidate[]
  /** Their names become pills in a `value` that the host sets. */
  seedMentions?: readonly MentionEntry[]
  slash?: SlashHost
  attach?: ComposerAttach
  media?: ComposerMedia
  /** Absent where no voice or video note can be recorded. */
  notes?: NotesHost
  /** Stands above the field, inside the frame. */
  banner?: ReactNode
  onTypingChange?(isTyping: boolean): void
  /** The composer goes away with these mentions in its text. */
  onClose?(mentions: MentionEntry[]): void
  /** Up in an empty field; returns whether there was a message to edit. */
  onEditLast?(): boolean
  /** Escape. */
  onCancel?(): void
  focusRef?: Ref<() => void>
  submitRef?: Ref<() => void>
}
