import Bot from 'lucide-react/icons/bot'
import ExternalLink from 'lucide-react/icons/external-link'
import RefreshCw from 'lucide-react/icons/refresh-cw'
import { useEffect, useState } from 'react'
import { systemClock } from '../../../../../shared/clock.ts'
import { relativeSince, shortDate } from '../../../../../shared/days.ts'
import type { OwnBotRecord } from '../../../../../shared/frames/index.ts'
import { Button } from '../../../../ground/ui/controls/index.ts'
import {
  SettingsList,
  SettingsListItem,
  SettingsNote,
  SettingsRow,
  SettingsSection,
} from '../../../../ground/ui/rows/index.ts'
import { BOTS_SURVIVE_SIGN_OUT } from '../devices/session-words.ts'
import styles from './BotsPanel.module.css'

const REFRESH_COOLDOWN_MS = 2000

interface BotsPanelProps {
  /** Both are null until a list has arrived. */
  bots: readonly OwnBotRecord[] | null
  fetchedAt: number | null
  onRefresh(): void
  onOpenPortal(): void
}

function botMeta({ createdAt, lastUsedAt }: OwnBotRecord, now: number): string {
  const used = lastUsedAt === undefined ? 'never used' : relativeSince('last used', lastUsedAt, now)
  return createdAt === undefined ? used : `Added ${shortDate(createdAt)} · ${used}`
}

export function BotsPanel({ bots, fetchedAt, onRefresh, onOpenPortal }: BotsPanelProps) {
  const hasBots = !!bots?.length
  return (
    <SettingsSection
      title="Your bots"
      hint="Bots you’ve created. Each one signs in with its own token, not your password."
    >
      <SettingsRow
        id="developer.bots"
        label="Bots on your account"
        hint={
          hasBots
            ? `${BOTS_SURVIVE_SIGN_OUT} Delete anything you don’t recognise in the portal.`
            : 'Anything you create in the portal shows up here.'
        }
        wide
        control={
          <div className={styles.actions}>
            <RefreshButton fetchedAt={fetchedAt} onRefresh={onRefresh} />
            {hasBots && (
              <Button type="button" variant="ghost" onClick={onOpenPortal}>
                <ExternalLink className="icon" aria-hidden />
                Manage in the portal
              </Button>
            )}
            {fetchedAt !== null && <span className="field-note">{relativeSince('Checked', fetchedAt)}</span>}
          </div>
        }
        below={
          <div aria-live="polite">
            <BotList bots={bots} />
          </div>
        }
      />
    </SettingsSection>
  )
}

function BotList({ bots }: Pick<BotsPanelProps, 'bots'>) {
  if (!bots) return <SettingsNote>Loading…</SettingsNote>
  if (bots.length === 0) return <SettingsNote>You haven’t created any bots.</SettingsNote>
  const now = systemClock.now()
  return (
    <SettingsList label="Your bots">
      {bots.map((bot) => (
        <SettingsListItem
          key={bot.id}
          lead={<Bot className="icon" aria-hidden />}
          title={<bdi>{bot.name}</bdi>}
          meta={botMeta(bot, now)}
        />
      ))}
    </SettingsList>
  )
}

function RefreshButton({ fetchedAt, onRefresh }: Pick<BotsPanelProps, 'fetchedAt' | 'onRefresh'>) {
  /** The last accepted press, for as long as it holds further ones off. */
  const [press, setPress] = useState<{ heldList: number | null } | null>(null)
  const busy = fetchedAt !== null && press?.heldList === fetchedAt

  useEffect(() => {
    if (press) return systemClock.after(REFRESH_COOLDOWN_MS, () => setPress(null))
  }, [press])

  function refresh() {
    if (press) return
    setPress({ heldList: fetchedAt })
    onRefresh()
  }

  return (
    <Button type="button" variant="ghost" loading={busy} unavailable={busy} onClick={refresh}>
      {!busy && <RefreshCw className="icon" aria-hidden />}
      {busy ? 'Checking…' : 'Refresh'}
    </Button>
  )
}
