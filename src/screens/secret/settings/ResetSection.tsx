import { useState } from 'react'
import type { PendingReset } from '../../../../shared/frames/secret.ts'
import { secretRefusalText } from '../../../domains/secret/index.ts'
import { guardedAnswer } from '../../../ground/gateway/guarded.ts'
import { SettingsRow, SettingsSection } from '../../../ground/ui/rows/index.ts'
import { Act } from '../Act.tsx'
import type { ActMessage } from '../use-act.ts'
import { PANE } from '../words.ts'
import { hasIdentity, type SectionProps, uncertifiedOf } from './pane.ts'
import { useOpen } from './use-open.ts'

const WORDS = PANE.reset

interface ResetProps extends SectionProps {
  onMessage(message: ActMessage | null): void
}

export function ResetSection(props: ResetProps) {
  const pending = props.state.status?.pendingReset
  return (
    <SettingsSection title={WORDS.title}>
      {pending && <PendingResetRow key={pending.resetId} {...props} pending={pending} />}
      <StartFreshRow {...props} />
    </SettingsSection>
  )
}

/** A veto waits for no other action, and holds none up. */
function PendingResetRow({
  state,
  actions,
  onMessage,
  pending,
}: ResetProps & { pending: PendingReset & { mine: boolean } }) {
  const { resetId, landsAt, mine } = pending
  const [started, setStarted] = useState(false)
  const vetoing = started || actions.vetoing(resetId)
  const canStop = !mine && (state.vault?.kind === 'certified' || uncertifiedOf(state)?.red)

  async function veto() {
    setStarted(true)
    onMessage(null)
    const stopped = await guardedAnswer('stopping a reset', () => actions.veto(resetId, landsAt))
    setStarted(false)
    onMessage({ text: stopped ? PANE.result.vetoed : PANE.result.vetoFailed })
  }

  return (
    <SettingsRow
      id="secretChats.pendingReset"
      label={WORDS.pendingLabel(mine)}
      hint={WORDS.pendingHint(mine, landsAt)}
      control={
        canStop && <Act label={vetoing ? WORDS.cancelling : WORDS.cancelIt} primary off={vetoing} onAct={veto} />
      }
    />
  )
}

function StartFreshRow({ state, actions, busy, act }: SectionProps) {
  const { open, setOpen, focusRef } = useOpen()
  const vault = uncertifiedOf(state)
  const barred = Boolean(state.status?.pendingReset || !hasIdentity(state) || vault?.displaced)
  const holdsIdentityKey = state.vault?.kind === 'certified' || Boolean(vault?.red && state.claimed)

  function start() {
    setOpen(false)
    void act(async () => {
      const outcome = await actions.startFresh()
      return outcome.ok ? PANE.result.startFresh(outcome.landsAt) : secretRefusalText(outcome.refused)
    })
  }

  const control = open ? (
    <>
      <Act label={WORDS.start} primary danger off={busy || barred} onAct={start} />
      <Act label={PANE.run.cancel} btnRef={focusRef} onAct={() => setOpen(false)} />
    </>
  ) : (
    <Act label={WORDS.startAsk} danger off={busy || barred} btnRef={focusRef} onAct={() => setOpen(true)} />
  )
  return (
    <SettingsRow
      id="secretChats.startFresh"
      label={WORDS.label}
      hint={vault?.displaced ? WORDS.displacedHint : WORDS.hint(hasIdentity(state), holdsIdentityKey)}
      disabled={barred}
      control={control}
    />
  )
}
