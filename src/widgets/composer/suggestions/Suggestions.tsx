import History from 'lucide-react/icons/history'
import { type ReactNode, useLayoutEffect } from 'react'
import { commandUsage, type PickerRow } from '../../../domains/commands/index.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import { Avatar, resolveAvatarGrad } from '../../../ground/ui/identity/index.ts'
import { Emoji } from '../../emoji/index.ts'
import { BotChip } from '../../people/index.ts'
import type { MentionCandidate } from '../types.ts'
import { BotAvatar } from './BotAvatar.tsx'
import type { SuggestionList } from './list.ts'
import styles from './Suggestions.module.css'

const AVATAR_PX = 20

export const optionId = (listId: string, index: number) => `${listId}-${index}`

const CommandRow = ({ entry, recent }: PickerRow) => (
  <>
    <BotAvatar entry={entry} size={AVATAR_PX} className={classNames(entry.online === false && styles.offline)} />
    <span className={classNames(styles.command, entry.online === false && styles.quiet)}>
      <span className={classNames('cut', styles.usage)}>{commandUsage(entry.command)}</span>
      <span className={classNames('cut', styles.note)}>{entry.command.description}</span>
    </span>
    {recent && (
      <span className={styles.note} title="You used this here recently">
        <History className="icon s" aria-hidden />
        <span className="sr">Used here recently</span>
      </span>
    )}
    {entry.online === false && <span className="chip">Not running</span>}
    <span className={classNames('cut', styles.note, styles.bot)}>{entry.botName}</span>
    <BotChip small />
  </>
)

const MentionRow = ({ userId, name, kind, avatarAccent = 'default', avatarUrl }: MentionCandidate) => (
  <>
    <Avatar name={name} size={AVATAR_PX} accent={resolveAvatarGrad(avatarAccent, userId)} avatarUrl={avatarUrl} />
    <span className="cut">{name}</span>
    {kind === 'bot' && <BotChip small />}
  </>
)

const EmojiRow = ({ char, name }: { char: string; name: string }) => (
  <>
    <Emoji char={char} />
    <span className="cut">:{name}:</span>
  </>
)

function contentsOf(list: SuggestionList): ReactNode[] {
  switch (list.kind) {
    case 'commands':
      return list.rows.map(CommandRow)
    case 'choices':
      return list.rows.map(({ label }) => (
        <span key={label} className="cut">
          {label}
        </span>
      ))
    case 'emoji':
      return list.rows.map(({ char, names }) => EmojiRow({ char, name: names[0] }))
    case 'mentions':
      return list.rows.map(MentionRow)
  }
}

interface SuggestionsProps {
  id: string
  list: SuggestionList
  index: number
  onHighlight(index: number): void
}

/** The focus stays in the editor, which takes the keys and names the highlighted row. */
export function Suggestions({ id, list, index, onHighlight }: SuggestionsProps) {
  useLayoutEffect(() => {
    document.getElementById(optionId(id, index))?.scrollIntoView({ block: 'nearest' })
  }, [id, index])

  return (
    <div
      id={id}
      role="listbox"
      aria-label={list.label}
      tabIndex={-1}
      className={classNames('popover', styles.list, list.kind === 'commands' && styles.wide)}
      onMouseDown={(event) => event.preventDefault()}
    >
      {contentsOf(list).map((content, at) => (
        // biome-ignore lint/a11y/useKeyWithClickEvents: the editor takes the keys
        <div
          key={optionId(id, at)}
          id={optionId(id, at)}
          role="option"
          aria-selected={at === index}
          tabIndex={-1}
          className={styles.row}
          onMouseMove={() => onHighlight(at)}
          onClick={() => list.pick(at)}
        >
          {content}
        </div>
      ))}
    </div>
  )
}
