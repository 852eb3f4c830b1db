import Trash2 from 'lucide-react/icons/trash-2'
import { useState } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { withPerm } from '../../../../shared/communities/bot-perms.ts'
import type { ChannelRecord, InstalledBotRecord } from '../../../../shared/frames/index.ts'
import { mixedMask } from '../../../../shared/permissions.ts'
import { useCommunitiesApi } from '../../../domains/communities/index.ts'
import { pick } from '../../../ground/state/source.ts'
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

/**
 * Starts again whenever `saved` changes, unless that is the echo of an own save. `sent` is `saved`, or a mask that is on
 * its way to replace it.
 */
function useDraftMask(saved: number, coming: () => number) {
  const startFrom = (mask: number) => ({ from: saved, mask, sent: mask })
  const [draft, setDraft] = useState(() => startFrom(coming()))
  if (draft.from !== saved) setDraft(coming() === draft.sent ? { ...draft, from: saved } : startFrom(coming()))
  return {
    mask: draft.mask,
    sent: draft.sent,
    setMask: (mask: number) => setDraft({ ...draft, mask }),
    markSent: () => setDraft({ ...draft, sent: draft.mask }),
    discard: () => setDraft(startFrom(saved)),
  }
}

export function InstalledBot({ bot, communityId, textChannels, editable }: InstalledBotProps) {
  const api = useCommunitiesApi(pick('installCommunityBot', 'uninstallCommunityBot', 'expected', 'withdraw'))
  const { botId, name, permissions } = bot
  const saved = { type: 'community-bot-install', communityId, botId, permissions } as const
  const coming = () => api.expected(saved).permissions
  const { mask, sent, setMask, markSent, discard } = useDraftMask(permissions, coming)

  /** A right that is put back isn't to change any more, although that was saved before. */
  function putBack(next: number) {
    const left = mixedMask(next ^ permissions, coming(), permissions)
    if (left !== coming()) api.withdraw({ ...saved, permissions: left })
  }

  function savePermissions() {
    api.installCommunityBot(communityId, botId, mask)
    markSent()
  }
  // The frame always names the permissions: the record's would undo a save that hasn't been answered yet.
  const saveScope = (channelIds: readonly string[]) => api.installCommunityBot(communityId, botId, sent, channelIds)

  const remove = (
    <Button
      type="button"
      variant="ghost-danger"
      title="Remove this bot from the community"
      singleClick
      onClick={() => api.uninstallCommunityBot(communityId, botId)}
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
        onToggle={(bit, on) => {
          setMask(withPerm(mask, bit, on))
          putBack(withPerm(mask, bit, on))
        }}
      />
      {editable && (
        <>
          <SettingsSaveBar
            sticky={false}
            changes={mask === permissions ? [] : [`${isolate(name)}’s permissions`]}
            onSave={savePermissions}
            onDiscard={() => {
              discard()
              putBack(permissions)
            }}
          />
          <BotScope bot={bot} textChannels={textChannels} onSave={saveScope} />
        </>
      )}
    </SettingsListItem>
  )
}
