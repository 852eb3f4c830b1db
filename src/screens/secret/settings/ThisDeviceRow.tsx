import type { ReactNode } from 'react'
import { runLive, type SecretSyncState, secretDeviceStep, secretThreadText } from '../../../domains/secret/index.ts'
import { SettingsRow } from '../../../ground/ui/rows/index.ts'
import { Act } from '../Act.tsx'
import { Digits } from '../Digits.tsx'
import shared from '../secret.module.css'
import type { DeviceActions } from '../setup/device-actions.ts'
import { JoinButtons } from '../setup/JoinButtons.tsx'
import { HERE, PANE } from '../words.ts'
import { uncertifiedOf } from './pane.ts'
import styles from './settings.module.css'

const WORDS = PANE.thisDevice
const { setup } = secretThreadText(HERE)

interface ThisDeviceProps {
  state: SecretSyncState
  busy: boolean
  actions: DeviceActions
}

export const ThisDeviceRow = (props: ThisDeviceProps) => (
  <SettingsRow id="secretChats.thisDevice" label={WORDS.label} {...rowOf(props)} />
)

function approvalHint(state: SecretSyncState): string {
  const vault = uncertifiedOf(state)
  if (vault?.displaced) return WORDS.displacedHint
  if (vault?.red) return state.claimed ? WORDS.redHint : WORDS.redUnlistedHint
  return WORDS.notApprovedHint
}

function rowOf({ state, busy, actions }: ThisDeviceProps): { hint: ReactNode; control: ReactNode; wide?: boolean } {
  const off = busy || runLive(state.run)
  const leave = (label: string) => <Act key="leave" label={label} danger off={off} onAct={actions.onLeave} />
  if (state.vault?.kind === 'certified') {
    const hint = (
      <>
        {WORDS.certifiedHint}
        <div className={styles.numbers}>
          <Digits groups={state.vault.fingerprint} label={PANE.run.ownNumbers} />
        </div>
      </>
    )
    return { hint, control: leave(WORDS.leave) }
  }

  const step = secretDeviceStep(state)
  if (step === 'displaced') return { hint: WORDS.displacedHint, control: leave(WORDS.removeDisplaced) }
  if (step === 'approve') {
    const control = (
      <div className={shared.buttons}>
        <JoinButtons off={off} actions={actions} />
        {uncertifiedOf(state)?.displaced && leave(WORDS.removeDisplaced)}
      </div>
    )
    return { hint: approvalHint(state), control, wide: true }
  }

  const ready = step === 'set-up'
  const waitingHint = step === 'setting-up' ? setup.settingUp : WORDS.checking
  const onAct = () => actions.onSetUp(PANE.result.setUp)
  return {
    hint: ready ? WORDS.noneHint : waitingHint,
    control: <Act label={WORDS.setUp} primary={ready} off={!ready || busy || !state.enabled} onAct={onAct} />,
  }
}
