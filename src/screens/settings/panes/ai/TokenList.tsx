import Sparkles from 'lucide-react/icons/sparkles'
import { useId } from 'react'
import type { AiTokenRecord } from '../../../../../shared/frames/index.ts'
import { tokenMeta } from '../../../../domains/ai/index.ts'
import { Button } from '../../../../ground/ui/controls/index.ts'
import { SettingsList, SettingsListItem } from '../../../../ground/ui/rows/index.ts'
import type { AiModel } from '../../ai-models.ts'
import { AiTokenSettingsPanel } from './AiTokenSettingsPanel.tsx'
import { Disclosure, ListStatus } from './parts.tsx'

interface TokenListProps {
  ai: AiModel
  now: number
  /** The one token whose permissions are shown. */
  openId: string | null
  onOpen(tokenId: string | null): void
  onRevoke(token: AiTokenRecord): void
}

export function TokenList(props: TokenListProps) {
  const { tokens } = props.ai
  if (!tokens) return <ListStatus />
  if (tokens.length === 0) return <ListStatus>No AI tool can send messages for you.</ListStatus>
  return (
    <SettingsList label="Your AI tokens">
      {tokens.map((token) => (
        <TokenRow key={token.id} token={token} {...props} />
      ))}
    </SettingsList>
  )
}

function TokenRow({
  token,
  ai: { settings },
  now,
  openId,
  onOpen,
  onRevoke,
}: TokenListProps & { token: AiTokenRecord }) {
  const panelId = useId()
  const open = openId === token.id
  const actions = (
    <>
      {settings && (
        <Disclosure
          open={open}
          controls={panelId}
          aria-label={`${open ? 'Hide' : 'Show'} permissions for ${token.name}`}
          onClick={() => onOpen(open ? null : token.id)}
        >
          {open ? 'Hide' : 'Permissions'}
        </Disclosure>
      )}
      <Button
        type="button"
        variant="ghost-danger"
        className="small"
        aria-label={`Revoke ${token.name}`}
        onClick={() => onRevoke(token)}
      >
        Revoke
      </Button>
    </>
  )
  return (
    <SettingsListItem
      lead={<Sparkles className="icon" aria-hidden />}
      title={<bdi>{token.name}</bdi>}
      meta={tokenMeta(token, now)}
      actions={actions}
    >
      {open && settings && <AiTokenSettingsPanel id={panelId} token={token} settings={settings} now={now} />}
    </SettingsListItem>
  )
}
