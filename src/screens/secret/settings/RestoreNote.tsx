import { type RestoreOutcome, secretRefusalText } from '../../../domains/secret/index.ts'
import { SettingsNote } from '../../../ground/ui/rows/index.ts'
import { Act } from '../Act.tsx'
import { HISTORY, type SectionProps } from './pane.ts'

const WORDS = HISTORY.restore
const CODE_TEXTS = new Map(Object.entries(WORDS.code))

function restoreText(outcome: RestoreOutcome): string | undefined {
  if (outcome.kind === 'ok') return WORDS.result(outcome.stale)
  if (outcome.kind === 'walk') return WORDS.walk[outcome.verdict]
  if (outcome.kind === 'declined') return undefined
  if (outcome.kind === 'code') return CODE_TEXTS.get(outcome.reason)
  return outcome.kind === 'blob' ? WORDS.blob : secretRefusalText(outcome.reason)
}

export function RestoreNote({ actions, busy, act }: SectionProps) {
  // A restore ends a run that only shows its code, but no run that a device has answered.
  const off = busy || actions.showingOnly() === null
  const restore = () => act(async () => restoreText(await actions.restore({ main: true })))
  return (
    <SettingsNote tone="info" action={<Act label={WORDS.button} small off={off} onAct={restore} />}>
      {WORDS.hint}
    </SettingsNote>
  )
}
