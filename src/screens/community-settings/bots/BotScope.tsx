import { useRef, useState } from 'react'
import type { ChannelRecord, InstalledBotRecord } from '../../../../shared/frames/index.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { SettingsNote } from '../../../ground/ui/rows/index.ts'
import styles from './bots.module.css'

interface BotScopeProps {
  bot: InstalledBotRecord
  textChannels: readonly ChannelRecord[]
  /** An empty list allows every public channel. */
  onSave(channelIds: readonly string[]): void
}

export function BotScope({ onSave, ...props }: BotScopeProps) {
  const [open, setOpen] = useState(false)
  const opener = useRef<HTMLButtonElement>(null)

  function save(channelIds: readonly string[]) {
    onSave(channelIds)
    setOpen(false)
    opener.current?.focus()
  }

  return (
    <div className={styles.scope}>
      <Button ref={opener} type="button" variant="ghost" aria-expanded={open} onClick={() => setOpen(!open)}>
        {open ? 'Cancel' : 'Change channel scope'}
      </Button>
      {open && <ScopeEditor {...props} onSave={save} />}
    </div>
  )
}

function ScopeEditor({ bot, textChannels, onSave }: BotScopeProps) {
  const [ticked, setTicked] = useState(bot.channelIds ?? [])
  // A channel that has gone since it was ticked has no box left, and would get the whole list refused.
  const chosen = ticked.filter((id) => textChannels.some((channel) => channel.id === id))
  const tick = (id: string, on: boolean) => setTicked(on ? [...ticked, id] : ticked.filter((other) => other !== id))

  return (
    <>
      <SettingsNote>
        Saving <b>replaces</b> this bot’s whole channel list with what you tick below.
        {bot.scoped && ' If it is allowlisted on a channel you cannot see, that entry is lost.'}
      </SettingsNote>
      <div className={styles.channels}>
        {textChannels.map(({ id, name }) => (
          <label key={id} className="check">
            <input type="checkbox" checked={ticked.includes(id)} onChange={(event) => tick(id, event.target.checked)} />
            <span>
              #<bdi>{name}</bdi>
            </span>
          </label>
        ))}
      </div>
      <div className={styles.buttons}>
        <Button type="button" variant="ghost" onClick={() => onSave([])}>
          Allow every public channel
        </Button>
        <Button type="button" variant="primary" disabled={chosen.length === 0} onClick={() => onSave(chosen)}>
          Limit to these channels
        </Button>
      </div>
    </>
  )
}
