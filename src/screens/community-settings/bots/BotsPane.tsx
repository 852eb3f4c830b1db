import { type FormEvent, useId, useRef, useState } from 'react'
import { parseBotInstallLink } from '../../../../shared/bot-link.ts'
import { DEFAULT_BOT_PERMS, withPerm } from '../../../../shared/communities/bot-perms.ts'
import { type CommunityRecord, useChannelPerms, useCommunitiesApi } from '../../../domains/communities/index.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { SettingsList, SettingsNote, SettingsRow, SettingsSection } from '../../../ground/ui/rows/index.ts'
import styles from './bots.module.css'
import { InstalledBot } from './InstalledBot.tsx'
import { PermChecks } from './PermChecks.tsx'

const NOT_A_LINK = 'That doesn’t look like a Palvorin bot link or id.'
const HOW_TO_INSTALL =
  'The bot’s owner sends you a link from the developer portal — opening it brings you here with the bot already filled in. Neither a link nor an id grants anything on its own; installing it here is what lets the bot act.'

export const BotsPane = ({ community }: { community: CommunityRecord; selfId: string }) => (
  <CommunityBotsSection community={community} />
)

/** Changes nothing by itself: it shows the community's record, which the server sends again after each change. */
function CommunityBotsSection({ community }: { community: CommunityRecord }) {
  const { canManageCommunity } = useChannelPerms(community.id)
  const textChannels = community.channels.filter(({ kind }) => kind === 'text')
  const bots = community.bots ?? []

  const installed =
    bots.length === 0 ? (
      <SettingsNote>No bots are installed in this community.</SettingsNote>
    ) : (
      <SettingsList label="Installed bots" className={styles.list}>
        {bots.map((bot) => (
          <InstalledBot
            key={bot.botId}
            bot={bot}
            communityId={community.id}
            textChannels={textChannels}
            editable={canManageCommunity}
          />
        ))}
      </SettingsList>
    )

  return (
    <>
      {canManageCommunity && (
        <SettingsSection title="Install a bot">
          <InstallRow communityId={community.id} />
        </SettingsSection>
      )}
      <SettingsSection title="Installed">
        <SettingsRow id="community.botsInstalled" wide control={installed} />
      </SettingsSection>
    </>
  )
}

function InstallRow({ communityId }: { communityId: string }) {
  const installCommunityBot = useCommunitiesApi((api) => api.installCommunityBot)
  const [text, setText] = useState('')
  const [mask, setMask] = useState(DEFAULT_BOT_PERMS)
  const field = useRef<HTMLInputElement>(null)
  const hintId = useId()
  const link = parseBotInstallLink(text)
  const invalid = !link && text.trim() !== ''

  // The switches decide, whatever the link asks for.
  function install(event: FormEvent) {
    event.preventDefault()
    if (!link) return
    installCommunityBot(communityId, link.botId, mask)
    setText('')
    setMask(DEFAULT_BOT_PERMS)
    field.current?.focus()
  }

  return (
    <SettingsRow
      id="community.botInstall"
      label="Bot link or id"
      hint={invalid ? NOT_A_LINK : HOW_TO_INSTALL}
      hintId={hintId}
      wide
      control={
        <form className={styles.install} onSubmit={install}>
          <input
            ref={field}
            className="input"
            placeholder="Paste an install link or a bot id"
            aria-label="Bot install link or id"
            aria-describedby={hintId}
            aria-invalid={invalid || undefined}
            autoComplete="off"
            spellCheck={false}
            value={text}
            onChange={(event) => setText(event.target.value)}
          />
          <Button type="submit" variant="primary" disabled={!link}>
            Install
          </Button>
        </form>
      }
      below={<PermChecks mask={mask} editable onToggle={(bit, on) => setMask(withPerm(mask, bit, on))} />}
    />
  )
}
