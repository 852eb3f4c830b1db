import Check from 'lucide-react/icons/check'
import Copy from 'lucide-react/icons/copy'
import { useState } from 'react'
import { isolate } from '../../../../../shared/bidi.ts'
import {
  AI_MCP_SCOPES,
  type AiMcpScope,
  type AiTokenReveal,
  aiMcpAddCommand,
  aiMcpScopeHint,
} from '../../../../domains/ai/index.ts'
import { Button, writeClipboard } from '../../../../ground/ui/controls/index.ts'
import { SettingsRow } from '../../../../ground/ui/rows/index.ts'
import styles from './ai.module.css'
import { Choice } from './parts.tsx'

const HINT =
  'Copy it now — this is the only time it’s shown. Anyone holding it can message your friends as you (with the AI tag), so keep it like a password.'

function takeFocus(secret: HTMLElement | null) {
  secret?.focus({ preventScroll: true })
  secret?.scrollIntoView({ block: 'center' })
}

interface TokenRevealProps {
  reveal: AiTokenReveal
  mcpUrl: string
  onDone(): void
}

export function TokenReveal({ reveal: { token, secret }, mcpUrl, onDone }: TokenRevealProps) {
  const [scope, setScope] = useState<AiMcpScope>('user')
  const [copied, setCopied] = useState<string | null>(null)
  const command = aiMcpAddCommand(mcpUrl, secret, scope)

  const copy = (text: string) =>
    writeClipboard(text).then(
      () => setCopied(text),
      () => setCopied(null),
    )
  const copyButton = (label: string, text: string) => (
    <Button type="button" onClick={() => copy(text)}>
      {copied === text ? <Check className="icon s" aria-hidden /> : <Copy className="icon s" aria-hidden />}
      {copied === text ? 'Copied' : label}
    </Button>
  )

  const control = (
    <div className={styles.stack}>
      <figure
        ref={takeFocus}
        className={styles.secret}
        tabIndex={-1}
        aria-label={`Your new token for ${token.name}: ${secret}`}
      >
        <code>{secret}</code>
      </figure>
      {command && (
        <Choice
          label="Where Claude Code can use it"
          hint={aiMcpScopeHint(scope)}
          options={AI_MCP_SCOPES}
          value={scope}
          onPick={setScope}
        />
      )}
      <div className={styles.buttons}>
        {copyButton('Copy token', secret)}
        {command && copyButton('Copy the Claude Code command', command)}
        <Button type="button" variant="ghost" onClick={onDone}>
          Done
        </Button>
      </div>
      <p className={styles.hint}>
        Any other MCP client: server <code>{mcpUrl}</code>, header <code>{'Authorization: Bearer <token>'}</code>.
      </p>
    </div>
  )
  return (
    <SettingsRow id="aiAccess.reveal" label={`“${isolate(token.name)}” is ready`} hint={HINT} wide control={control} />
  )
}
