import Trash2 from 'lucide-react/icons/trash-2'
import { useState } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { withPerm } from '../../../../shared/communities/bot-perms.ts'
import type { ChannelRecord, InstalledBotRecord } from '../../../../shared/frames/index.ts'
import { useCommunitiesApi } from '../../../domains/communities/index.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { Avatar, resolveAvatarGrad } from '../../../ground/ui/identity/index.ts'
import { SettingsListItem, SettingsSaveBar } from '../../../ground/ui/rows/index.ts'
import { BotScope } from './BotScope.tsx'
import styles from './bots.module.css'
import { PermChecks } from './PermChecks.tsx'

interface InstalledBotProps {
  bot: InstalledBotRecord
  communityId: string
  textChannels: readonly ChannelRecord[]
  editable: boolean
}

const scopeLine = ({ scoped, channelIds }: InstalledBotRecord) =>
  scoped ? `Scoped to ${channelIds?.length ?? 0} channel(s) you can see` : 'Every public text channel'

/** Starts again from `saved` whenever that changes. */
function useDraftMask(saved: number) {
  const [draft, setDraft] = useState({ from: saved, mask: saved })
  const setMask = (mask: number) => setDraft({ from: saved, mask })
  if (draft.from !== saved) setMask(saved)
  return [draft.mask, setMask] as const
}

export function InstalledBot({ bot, communityId, textChannels, editable }: InstalledBotProps) {
  const install = useCommunitiesApi((api) => api.installCommunityBot)
  const uninstall = useCommunitiesApi((api) => api.uninstallCommunityBot)
  const { botId, name, permissions } = bot
  const [mask, setMask] = useDraftMask(permissions)

  const remove = (
    <Button
      type="button"
      variant="ghost-danger"
      title="Remove this bot from the community"
      onClick={() => uninstall(communityId, botId)}
    >
      <Trash2 className="icon" aria-hidden />
      Remove
    </Button>
  )

  return (
    <SettingsListItem
      className={styles.card}
      lead={
        <Avatar name={name} size={28} avatarUrl={bot.avatarUrl} accent={resolveAvatarGrad(bot.avatarAccent, botId)} />
      }
      title={<bdi>{name}</bdi>}
      meta={scopeLine(bot)}
      actions={editable && remove}
    >
      {bot.description && (
        <p className={styles.description}>
          <bdi>{bot.description}</bdi>
        </p>
      )}
      <PermChecks
        mask={mask}
        editable={editable}
        botName={name}
        onToggle={(bit, on) => setMask(withPerm(mask, bit, on))}
      />
      {editable && (
        <>
          <SettingsSaveBar
            sticky={false}
            changes={mask === permissions ? [] : [`${isolate(name)}’s permissions`]}
            onSave={() => install(communityId, botId, mask)}
            onDiscard={() => setMask(permissions)}
          />
          <BotScope
            bot={bot}
            textChannels={textChannels}
            onSave={(channelIds) => install(communityId, botId, permissions, channelIds)}
          />
        </>
      )}
    </SettingsListItem>
  )
}
