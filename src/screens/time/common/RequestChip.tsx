import { requestChipLabel } from '../../../domains/time/index.ts'
import { SettingsChip } from '../../../ground/ui/rows/index.ts'

const TONES = new Map<string, 'warn' | 'ok' | 'danger'>([
  ['pending', 'warn'],
  ['approved', 'ok'],
  ['declined', 'danger'],
])

export function RequestChip({ state, kind }: { state: string; kind: 'leave' | 'hours' }) {
  return <SettingsChip tone={TONES.get(state)}>{requestChipLabel(state, kind)}</SettingsChip>
}
