import { memo } from 'react'
import type { InstalledBotRecord } from '../../../../shared/frames/index.ts'
import { Avatar, resolveAvatarGrad } from '../../../ground/ui/identity/index.ts'
import { BotChip } from '../BotChip.tsx'
import styles from './MemberList.module.css'

function botDotProps({ online }: InstalledBotRecord, presenceLive: boolean) {
  if (!presenceLive || online === undefined) return undefined
  return online
    ? ({ status: 'online', statusLabel: 'Running' } as const)
    : ({ status: 'offline', statusLabel: 'Not running' } as const)
}

export const BotRow = memo(function BotRow({ bot, presenceLive }: { bot: InstalledBotRecord; presenceLive: boolean }) {
  const dot = botDotProps(bot, presenceLive)
  return (
    <div className={`row ${styles.bot}`}>
      <span className={styles.shown} aria-hidden>
        <Avatar
          {...dot}
          size={28}
          name={bot.name}
          avatarUrl={bot.avatarUrl}
          accent={resolveAvatarGrad(bot.avatarAccent, bot.botId)}
        />
      </span>
      <span className="lines">
        <span className="line">
          <span className={`name cut ${styles.name}`}>{bot.name}</span>
          <BotChip small />
          {dot && <span className="sr">{dot.statusLabel}</span>}
        </span>
        {bot.description && (
          <span className={`cut ${styles.sub}`} title={bot.description}>
            {bot.description}
          </span>
        )}
      </span>
    </div>
  )
})
