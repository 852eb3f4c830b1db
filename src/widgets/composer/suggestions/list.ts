import type { EmojiEntry } from '../../../../shared/emoji/catalogue.ts'
import type { ChoiceRow, PickerRow } from '../../../domains/commands/index.ts'
import type { MentionCandidate } from '../types.ts'

type Rows =
  | { kind: 'commands'; rows: readonly PickerRow[] }
  | { kind: 'choices'; rows: readonly ChoiceRow[] }
  | { kind: 'emoji'; rows: readonly EmojiEntry[] }
  | { kind: 'mentions'; rows: readonly MentionCandidate[] }

/** Tells the entries of a list apart. */
export function keysOf(list: Rows): string[] {
  switch (list.kind) {
    case 'commands':
      return list.rows.map(({ entry: { botId, command } }) => `${botId} ${command.name}`)
    case 'choices':
      return list.rows.map(({ label }) => label)
    case 'emoji':
      return list.rows.map(({ char }) => char)
    case 'mentions':
      return list.rows.map(({ kind, userId }) => `${kind} ${userId}`)
  }
}

/** A list that is open. It is made anew after every change of the text or the caret, and is never empty. */
export type SuggestionList = Rows & {
  label: string
  pick(index: number): void
  /** False when Enter is to send the text instead. Absent: Enter always picks. */
  picksOnEnter?(index: number, navigated: boolean): boolean
  /** Keeps the list from opening again for what is typed now. */
  dismiss(): void
}
