import Phone from 'lucide-react/icons/phone'
import type { ReactNode } from 'react'
import { Banner, Button } from '../../../ground/ui/controls/index.ts'

/** The button of a strip under the header. `label` is its name where the words on it say too little. */
export const StripButton = ({ label, onClick, children }: { label?: string; onClick(): void; children: ReactNode }) => (
  <Button type="button" className="small" aria-label={label} onClick={() => onClick()}>
    {children}
  </Button>
)

export function RunningCallStrip({ text, joinLabel, onJoin }: { text: string; joinLabel: string; onJoin?(): void }) {
  const join = onJoin && (
    <StripButton label={joinLabel} onClick={onJoin}>
      Join
    </StripButton>
  )
  return (
    <Banner tone="ok" icon={Phone} actions={join}>
      {text}
    </Banner>
  )
}
