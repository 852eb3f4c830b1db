import type { SlashEntry } from '../../../domains/commands/index.ts'
import { Avatar, resolveAvatarGrad } from '../../../ground/ui/identity/index.ts'

export const BotAvatar = ({ entry, ...look }: { entry: SlashEntry; size: number; className?: string }) => (
  <Avatar
    {...look}
    name={entry.botName}
    accent={resolveAvatarGrad(entry.botAvatarAccent, entry.botId)}
    avatarUrl={entry.botAvatarUrl}
  />
)
