// The device side of secret chats in its states. The address picks the section: index.html#setup
import '../../../src/ground/design/index.css'
import type { ReactNode } from 'react'
import { createRoot } from 'react-dom/client'
import { SecretSyncController } from '../../../src/domains/secret/identity/controller.ts'
import { EMPTY_STATE } from '../../../src/domains/secret/identity/state.ts'
import { desktopSecretHost, SecretContext, type SecretSyncState } from '../../../src/domains/secret/index.ts'
import { constant } from '../../../src/ground/state/source.ts'
import { ToastProvider } from '../../../src/ground/ui/feedback/index.ts'
import {
  SecretChatsSettingsSection,
  SecretNudges,
  SecretSetupSheet,
  SignedOutResets,
} from '../../../src/screens/secret/index.ts'

type Fields = Partial<SecretSyncState>

/**
 * The times below are offsets from this one reading, so their distance from now is the same in
 * every run.
 */
const NOW = Date.now()
/**
 * Lands 71 hours ahead: 71 × 3_600_000 = 255_600_000 ms.
 */
const RESET = { resetId: 'reset', landsAt: NOW + 71 * 3_600_000 }
const fingerprint = ['48213', '90571', '13360', '77402']
/**
 * Used as a listed device, in the device-added notice, as the added device in the warnings and as
 * the controller's own device.
 */
const PHONE = { sdId: 'phone', label: 'هاتف ميريل القديم (2)', platform: 'android' } as const
const devices = [
  { sdId: 'desk', label: 'MIREL-DESK', platform: 'desktop' } as const,
  PHONE,
  { sdId: 'long', label: 'W'.repeat(64), platform: 'desktop' } as const,
]
/**
 * The sdId matches the first entry of devices and the single entry in STATUS; the other two
 * devices have no entry there.
 */
const CERTIFIED = { kind: 'certified', sdId: 'desk', aikPub: 'aik', epoch: 3, fingerprint, devices, v2: true } as const
const DEVICE = { kind: 'device', sdId: 'desk', pendingReset: false, fingerprint } as const
const STATUS: NonNullable<Fields['status']> = {
  type: 'secret-status',
  hasIdentity: true,
  devices: [{ sdId: 'desk', addedEpoch: 1, online: true, v2: true }],
}
/**
 * The base of each run. The setup section spreads it and replaces the phase to get the answered
 * and failed sheets.
 */
const SHOWING = { role: 'newcomer', phase: 'showing', code: '7K2M-Q0XD-41HN-WB9T', fingerprint } as const

/**
 * Puts the alerts together in one state. The second notice is two days old, 2 × 86_400_000 =
 * 172_800_000 ms before NOW.
 */
const ALARMED: Fields = {
  vault: CERTIFIED,
  status: { ...STATUS, recovery: { present: true }, pendingReset: { ...RESET, mine: false } },
  nudge: 'dropped',
  b2Alerts: [
    { kind: 'keys-changed', key: 'aik', at: NOW },
    { kind: 'evicted', key: 'hk', at: NOW },
  ],
  notices: [
    { notice: { kind: 'reset-requested' }, at: NOW },
    { notice: { kind: 'device-added', ...PHONE }, at: NOW - 2 * 86_400_000 },
  ],
}

/**
 * Canned answers in place of the desktop bridge. onQrClosed returns a function because a
 * subscriber gets its unsubscribe back, and each post reports RESET as pending.
 */
const secret = {
  onQrClosed: () => () => {},
  accounts: async () => ['me'],
  resetCheckSig: async () => ({ sig: 'sig' }),
  httpPost: async () => ({ status: 200, body: { ok: true, pending: RESET } }),
}
// Has to run before SECTIONS is built, since over asks for the host at that point and draws
// nothing when it gets null.
Object.assign(window, { palvorin: { secret, notifications: { show() {} } } })

/**
 * Gives each sample its own controller and a state made of defaults, with fields spread last so
 * that even status: null replaces the default. The context value is constant, so whatever a press
 * makes the controller do, the drawn state stays as given here.
 */
function over(fields: Fields, draw: (secret: { state: SecretSyncState; actions: SecretSyncController }) => ReactNode) {
  const host = desktopSecretHost()
  if (!host) return null
  const state = { ...EMPTY_STATE, enabled: true, v2Switch: true, vault: DEVICE, status: STATUS, ...fields }
  const controller = new SecretSyncController({ host, send() {}, device: () => PHONE, httpPost: secret.httpPost })
  // Replaced on this instance, so asking to show the recovery key succeeds at once.
  controller.recoveryShow = async () => 'shown'
  return <SecretContext value={constant({ state, controller })}>{draw({ state, actions: controller })}</SecretContext>
}

const pane = (fields: Fields) => over(fields, (model) => <SecretChatsSettingsSection secret={model} />)
const sheet = (fields: Fields) => over(fields, () => <SecretSetupSheet />)

/**
 * Building this object runs over for every section on load, but React mounts only the one picked
 * below.
 */
const SECTIONS: Record<string, ReactNode> = {
  approved: pane({ vault: CERTIFIED }),
  alarmed: pane(ALARMED),
  joining: pane({ run: SHOWING, hostError: 'remembered login' }),
  setup: (
    <div style={{ display: 'grid', gap: 16 }}>
      {sheet({ status: null })}
      {sheet({ status: { ...STATUS, hasIdentity: false } })}
      {sheet({ run: { ...SHOWING, phase: 'answered', approverFingerprint: fingerprint } })}
      {sheet({ vault: { ...DEVICE, displaced: true }, run: { ...SHOWING, phase: 'failed', reason: 'timed-out' } })}
    </div>
  ),
  warnings: (
    <div style={{ width: 340 }}>
      <SignedOutResets serverUrl="wss://chat.example" />
      {over({ ...ALARMED, added: [{ ...PHONE, addedAt: NOW }] }, () => (
        <SecretNudges selfId="me" openSettings={() => {}} />
      ))}
    </div>
  ),
}

/**
 * Without a matching section the frame is still drawn, with nothing inside it.
 */
const section = location.hash.slice(1)
const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
    <ToastProvider>
      <div data-section={section}>
        <div className="sheet" style={{ height: '100vh', overflow: 'auto', background: 'var(--sheet)' }}>
          <div style={{ width: '66%', margin: 'auto', padding: 32 }}>{SECTIONS[section]}</div>
        </div>
      </div>
    </ToastProvider>,
  )
}
