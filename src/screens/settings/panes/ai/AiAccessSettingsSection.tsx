import { useEffect, useRef, useState } from 'react'
import { isolate } from '../../../../../shared/bidi.ts'
import type { AiTokenRecord } from '../../../../../shared/frames/index.ts'
import { aiAccessPrivacyPointer } from '../../../../domains/ai/index.ts'
import { useConfirm } from '../../../../ground/ui/feedback/index.ts'
import { SettingsNote, SettingsRow, SettingsSection } from '../../../../ground/ui/rows/index.ts'
import type { AiModel } from '../../ai-models.ts'
import { AI_ROWS } from '../../entries/ai.ts'
import type { PaneProps } from '../../page.ts'
import { RemovedTokensActivity } from './ActivityList.tsx'
import { AiReachSection } from './AiReachSection.tsx'
import styles from './ai.module.css'
import { CreateRow } from './CreateRow.tsx'
import { DraftsSection } from './DraftsSection.tsx'
import { TokenList } from './TokenList.tsx'
import { TokenReveal } from './TokenReveal.tsx'

const TOKENS_HINT =
  'Give an AI tool — Claude Code, or any app that speaks MCP — its own token, and it can send direct messages as you to friends who say yes. It can’t read anything: not your messages, not their replies.'

const revokeQuestion = (name: string) => ({
  title: `Revoke “${isolate(name)}”?`,
  body: 'The AI tool using it is cut off at once — its next request is refused. Messages it already sent stay, still marked as sent by AI.',
  confirmLabel: 'Revoke',
})

function useWhileOpen(request?: () => void, release?: () => void) {
  useEffect(() => {
    request?.()
    return release
  }, [request, release])
}

export function AiAccessSettingsSection({ ai, onOpenPane }: Pick<PaneProps, 'ai' | 'onOpenPane'>) {
  const confirm = useConfirm()
  // Releasing the tokens also forgets a secret that is on the screen.
  useWhileOpen(ai?.requestTokens, ai?.releaseTokens)
  useWhileOpen(ai?.settings?.requestActivity, ai?.settings?.releaseActivity)
  useWhileOpen(ai?.settings?.reach?.request, ai?.settings?.reach?.release)
  if (!ai) return null

  const revoke = async ({ id, name }: AiTokenRecord) => {
    if (await confirm(revokeQuestion(name))) ai.revoke(id)
  }
  return <AiAccessPanel ai={ai} onRevoke={revoke} onOpenPrivacy={() => onOpenPane('privacy')} />
}

interface AiAccessPanelProps {
  ai: AiModel
  onRevoke(token: AiTokenRecord): void
  onOpenPrivacy(): void
}

function AiAccessPanel({ ai, onRevoke, onOpenPrivacy }: AiAccessPanelProps) {
  const { settings, reveal } = ai
  const [openId, setOpenId] = useState<string | null>(null)
  const createControl = useRef<HTMLElement>(null)
  const now = Date.now()

  const endReveal = () => {
    ai.clearReveal()
    requestAnimationFrame(() => createControl.current?.focus())
  }
  const tokens = <TokenList {...{ ai, now, openId, onRevoke }} onOpen={setOpenId} />

  return (
    <>
      <div className={styles.pointer}>
        <SettingsNote>
          {aiAccessPrivacyPointer('Privacy › AI messages')}{' '}
          <button type="button" className="link" aria-label="Open Privacy, AI messages" onClick={onOpenPrivacy}>
            Open Privacy
          </button>
        </SettingsNote>
      </div>
      {settings && settings.drafts.length > 0 && <DraftsSection settings={settings} />}
      <SettingsSection title="Your tokens" hint={TOKENS_HINT}>
        <SettingsRow {...AI_ROWS.tokens} wide control={tokens} />
        <CreateRow ai={ai} controlRef={createControl} onCustomCreated={setOpenId} />
        {reveal && <TokenReveal key={reveal.token.id} reveal={reveal} mcpUrl={ai.mcpUrl} onDone={endReveal} />}
        {settings && <RemovedTokensActivity settings={settings} tokens={ai.tokens} now={now} />}
      </SettingsSection>
      {settings?.reach && <AiReachSection reach={settings.reach} />}
    </>
  )
}
