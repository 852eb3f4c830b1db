import { useState } from 'react'
import { AI_CARD_PRESENCE_LABEL, AI_REQUEST_DETAIL, aiHeldLine, aiRequestText } from '../../../domains/ai/index.ts'
import { Button, Toggle } from '../../../ground/ui/controls/index.ts'
import { AiCard } from '../../../widgets/thread/index.ts'
import type { AiRequestPrompt } from './types.ts'

export function AiRequestCard(props: AiRequestPrompt & { name: string }) {
  const { name, presenceChoice, held = 0, dropsAt, onAllow, onDeny } = props
  const [seePresence, setSeePresence] = useState(true)
  const aside = presenceChoice && (
    <Toggle checked={seePresence} onChange={setSeePresence}>
      {AI_CARD_PRESENCE_LABEL}
    </Toggle>
  )
  const answers = (
    <>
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
    </>
  )
  return (
    <AiCard label={`AI messages from ${name}`} title={aiRequestText(name)} aside={aside} answers={answers}>
      {held > 0 && <p>{aiHeldLine(name, held, dropsAt)}</p>}
      <p>{AI_REQUEST_DETAIL}</p>
    </AiCard>
  )
}
