import Bot from 'lucide-react/icons/bot'
import { useState } from 'react'
import { AI_CARD_PRESENCE_LABEL, AI_REQUEST_DETAIL, aiHeldLine, aiRequestText } from '../../../domains/ai/index.ts'
import { Button, Toggle } from '../../../ground/ui/controls/index.ts'
import styles from './AiRequestCard.module.css'
import type { AiRequestPrompt } from './types.ts'

export function AiRequestCard(props: AiRequestPrompt & { name: string }) {
  const { name, presenceChoice, held = 0, dropsAt, onAllow, onDeny } = props
  const [seePresence, setSeePresence] = useState(true)
  return (
    <section className={styles.card} aria-label={`AI messages from ${name}`}>
      <Bot className="icon" aria-hidden />
      <b>{aiRequestText(name)}</b>
      {held > 0 && <p>{aiHeldLine(name, held, dropsAt)}</p>}
      <p>{AI_REQUEST_DETAIL}</p>
      <div className={styles.answers}>
        {presenceChoice && (
          <Toggle checked={seePresence} onChange={setSeePresence}>
            {AI_CARD_PRESENCE_LABEL}
          </Toggle>
        )}
        <Button type="button" variant="ghost" className="small" onClick={() => onDeny()}>
          Don’t allow
        </Button>
        <Button
          type="button"
          variant="primary"
          className="small"
          onClick={() => onAllow(presenceChoice ? seePresence : undefined)}
        >
          Allow
        </Button>
      </div>
    </section>
  )
}
