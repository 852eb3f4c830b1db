import { useEffect } from 'react'
import { canCancelRun, onSecretQrClosed, runLive } from '../../../../domains/secret/index.ts'
import { SettingsNote, SettingsRow } from '../../../../ground/ui/rows/index.ts'
import { Act } from '../../Act.tsx'
import { outcomeText } from '../../use-act.ts'
import { HISTORY, type SectionProps } from '../pane.ts'

const WORDS = HISTORY.pair

export function PairRow({ state: { run }, actions, busy, act }: SectionProps) {
  const pairing = run?.role === 'approver' && run.pair && runLive(run) ? run : null
  const isPairing = pairing !== null
  useEffect(
    () => (isPairing ? onSecretQrClosed((kind) => kind === 'pair' && actions.cancelRun()) : undefined),
    [isPairing, actions],
  )

  const control = pairing ? (
    <Act label={HISTORY.lost.cancel} off={!canCancelRun(pairing)} onAct={() => actions.cancelRun()} />
  ) : (
    <Act label={WORDS.button} off={busy} onAct={() => act(async () => outcomeText(await actions.approvePair()))} />
  )
  const waiting = pairing?.phase === 'waiting' && !pairing.redeemed
  return (
    <SettingsRow
      id="secretChats.pair"
      label={WORDS.label}
      hint={WORDS.hint}
      control={control}
      below={waiting ? <SettingsNote tone="info">{WORDS.waiting}</SettingsNote> : undefined}
    />
  )
}
