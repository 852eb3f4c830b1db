import Trash2 from 'lucide-react/icons/trash-2'
import { useId, useState } from 'react'
import { relativeSince } from '../../../../../shared/days.ts'
import type { AiActivityEntry, AiTokenRecord } from '../../../../../shared/frames/index.ts'
import {
  AI_ACTIVITY_CLEAR,
  AI_ACTIVITY_EMPTY,
  AI_ACTIVITY_FOOTNOTE,
  AI_REMOVED_ACTIVITY_EMPTY,
  aiActivityCountText,
  aiActivityText,
} from '../../../../domains/ai/index.ts'
import { Button, IconButton } from '../../../../ground/ui/controls/index.ts'
import { SettingsRow } from '../../../../ground/ui/rows/index.ts'
import type { AiSettingsModel } from '../../ai-models.ts'
import { AI_ROWS } from '../../entries/ai.ts'
import styles from './ai.module.css'
import { Disclosure } from './parts.tsx'

interface ActivityListProps {
  id?: string
  entries: readonly AiActivityEntry[] | null
  now: number
  showToken?: boolean
  onDelete(entryId: string): void
  onClear?(): void
}

export function ActivityList({ id, entries, now, showToken, onDelete, onClear }: ActivityListProps) {
  if (!entries?.length) return <p className={styles.hint}>{entries ? AI_ACTIVITY_EMPTY : 'Loading…'}</p>
  return (
    <div id={id} className={styles.stack}>
      <ul className={styles.activity} aria-label="Activity">
        {entries.map((entry) => {
          const text = aiActivityText(entry.kind, entry.target) + aiActivityCountText(entry.count)
          const label = `Delete: ${showToken ? `${entry.tokenName}, ` : ''}${text}`
          return (
            <li key={entry.id}>
              <span>
                {showToken && <b dir="auto">{entry.tokenName}</b>} {text}
              </span>
              <time>{relativeSince('', entry.at, now).trim()}</time>
              <IconButton icon={Trash2} small label={label} title="Delete" onClick={() => onDelete(entry.id)} />
            </li>
          )
        })}
      </ul>
      {onClear && (
        <Button type="button" variant="ghost-danger" className="small" onClick={onClear}>
          {AI_ACTIVITY_CLEAR}
        </Button>
      )}
      <p className={styles.hint}>{AI_ACTIVITY_FOOTNOTE}</p>
    </div>
  )
}

interface RemovedProps {
  settings: AiSettingsModel
  tokens: readonly AiTokenRecord[] | null
  now: number
}

/** Drawn also while it is empty, since the settings search leads here. */
export function RemovedTokensActivity({ settings, tokens, now }: RemovedProps) {
  const [open, setOpen] = useState(false)
  const listId = useId()
  const past = settings.activity?.filter(({ tokenId }) => !tokens?.some(({ id }) => id === tokenId))
  if (!past?.length) {
    const control = <p className={styles.hint}>{past ? AI_REMOVED_ACTIVITY_EMPTY : 'Loading…'}</p>
    return <SettingsRow {...AI_ROWS.pastActivity} control={control} />
  }

  const disclosure = (
    <Disclosure open={open} controls={listId} onClick={() => setOpen(!open)}>
      {past.length} {past.length === 1 ? 'entry' : 'entries'}
    </Disclosure>
  )
  const list = (
    <ActivityList
      id={listId}
      entries={past}
      now={now}
      showToken
      onDelete={(entryId) => settings.deleteActivity({ entryId })}
    />
  )
  return <SettingsRow {...AI_ROWS.pastActivity} control={disclosure} below={open ? list : undefined} />
}
