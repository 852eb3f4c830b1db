import { vi } from 'vitest'
import type { CertifiedState, DeviceState, OwnPageResult, SecretVaultState } from '../../../../bridge/secret-records.ts'
import type { ClientFrame, ServerFrame } from '../../../../shared/frames/index.ts'
import { manualClock } from '../../../../shared/manual-clock.ts'
import type { RosterPin } from '../../../../shared/secret/pins/types.ts'
import type { SecretHost, SecretHttpPost } from '../host.ts'
import { SecretSyncController } from './controller.ts'

export const NUMBERS = ['11111', '22222', '33333', '44444']
export const SIGNED = { roster: 'roster', sig: 'sig' }

export const listed = (sdId: string) => ({ sdId, label: sdId, platform: 'desktop' as const })

export const certified = (fields: Partial<CertifiedState> = {}): CertifiedState => ({
  kind: 'certified',
  sdId: 'desk',
  aikPub: 'aik',
  epoch: 2,
  fingerprint: NUMBERS,
  devices: [listed('desk'), listed('laptop')],
  ...fields,
})

export const uncertified = (fields: Partial<DeviceState> = {}): DeviceState => ({
  kind: 'device',
  sdId: 'desk',
  pendingReset: false,
  fingerprint: NUMBERS,
  ...fields,
})

export const pinOf = (userId: string, fields: Partial<RosterPin> = {}): RosterPin => ({
  v: 1,
  userId,
  aikPub: `aik-${userId}`,
  epoch: 1,
  rosterHash: 'hash',
  devices: [],
  removed: [],
  heldAiks: [],
  verified: false,
  pinnedAt: 0,
  ...fields,
})

export const page = (userId: string, epoch = 2): ServerFrame => ({
  type: 'secret-roster',
  userId,
  current: { aikPub: 'aik', epoch, hash: 'hash' },
})

type Verbs = Required<SecretHost>

/** Verbs that do nothing worth telling unless a test says otherwise. `vault.report` is what they report. */
function playHost(vault: { report: SecretVaultState }, ownPage: (fields?: Partial<OwnPageResult>) => OwnPageResult) {
  const verbs: Verbs = {
    ...SILENT_VERBS,
    bind: async () => true,
    state: async () => vault.report,
    claim: async () => (vault.report.kind === 'certified' ? { sdId: 'desk', sig: 'claim' } : null),
    applyOwnPage: async () => ownPage(),
    applyContactPage: async (_, contactId) => ({ pin: pinOf(contactId), events: [], needMore: false }),
    reverifyContact: async () => ({ pin: null, needMore: false }),
    unansweredAdded: async () => [],
    b2Alerts: async () => [],
    ringStep: async () => ({ done: null }),
    resealFor: async () => [],
    openKeySeals: async () => ({ added: 0, holdsHead: true }),
    approveBegin: async () => ({ ownFingerprint: NUMBERS, offer: 'offer' }),
    approveExpectSession: async () => 'ok',
    approveHello: async () => ({ kind: 'ok', ...listed('phone'), fingerprint: NUMBERS }),
    joinBegin: async () => ({ code: 'CODE', qr: 'qr', sdId: 'desk', fingerprint: NUMBERS }),
    joinShow: async () => ({ sdId: 'desk', fingerprint: NUMBERS }),
    joinFromLink: async () => ({ hello: 'hello', toSdId: 'approver', fingerprint: NUMBERS }),
    recoveryCopy: async () => false,
    recoverySaved: async () => false,
    seedContact: async () => false,
    verifyByScan: async () => ({ result: 'mismatch', pin: null }),
    restoreBegin: async () => ({ ok: true }),
    restoreBlob: async () => ({ ok: true, ask: { aikPub: 'aik', sinceEpoch: 0 } }),
    restorePage: async () => ({ verdict: { kind: 'ok', stale: false, empty: false, others: [] } }),
    restoreRingStep: async () => ({ done: null }),
  }
  return vi.mockObject(verbs, { spy: true })
}

const answering = <Name extends keyof Verbs, Answer>(answer: Answer, names: Name[]) =>
  Object.fromEntries(names.map((name) => [name, () => Promise.resolve(answer)])) as Record<Name, () => Promise<Answer>>

// biome-ignore format: lists of names
const SILENT_VERBS = {
  ...answering(undefined, [
    'discardPending', 'ackAdded', 'noteHeadAlert', 'ackB2Alert', 'answerKeysChanged', 'publishRefused', 'dismissNudge',
    'endRun', 'wipe', 'recoveryEnd', 'restoreRefused', 'restoreEnd', 'seedEnd',
  ]),
  ...answering(null, [
    'createIdentity', 'ownHead', 'pin', 'contactHead', 'acceptChange', 'setVerified', 'safetyQr', 'messageContext',
    'signMessage', 'openMessageKey', 'openMessageHkKey', 'hkContext', 'noteSplitView', 'nudge',
    'approveConsent', 'approveFinish', 'approveRetry', 'joinOffer', 'joinKey', 'joinFromPair', 'removeDevice',
    'lostOrStolen', 'removeSelf', 'recoveryBegin', 'recoverySave', 'recoveryRemove', 'restorePublish',
    'restoreSeedContext', 'upgradeV2', 'heldNext', 'resetIdentity', 'vetoSig', 'resetCheckSig',
  ]),
}

/** Lets every promise that can settle do so. */
export async function settle(): Promise<void> {
  for (let turns = 0; turns < 200; turns++) await Promise.resolve()
}

/** A real controller, signed in as "me" by `connect`. The test plays vault and gateway; the own chain is served. */
export function playSync(report: SecretVaultState = certified()) {
  const clock = manualClock()
  const vault = { report }
  const ownPage = (fields: Partial<OwnPageResult> = {}): OwnPageResult => ({
    events: [],
    needMore: false,
    decertified: false,
    state: vault.report,
    wasCertified: vault.report.kind === 'certified',
    ...fields,
  })
  const host = playHost(vault, ownPage)
  const httpPost = vi.fn<SecretHttpPost>()
  const sent: ClientFrame[] = []
  const gateway = { servesOwnChain: true }

  function send(frame: ClientFrame) {
    sent.push(frame)
    const served = frame.type === 'secret-roster-req' && frame.userId === 'me' && gateway.servesOwnChain
    if (served) queueMicrotask(() => controller.handle(page('me')))
  }
  const device = () => ({ label: 'Desk', platform: 'desktop' as const })
  const controller = new SecretSyncController({ send, host, device, httpPost, clock })

  async function hear(...frames: ServerFrame[]) {
    await settle()
    for (const frame of frames) controller.handle(frame)
    await settle()
  }

  async function pass(ms: number) {
    await settle()
    clock.advance(ms)
    await settle()
  }

  const connect = (features: { secretChats?: true; secretV2?: true } = { secretChats: true }) =>
    hear({
      type: 'auth-ok',
      self: { id: 'me', username: 'Me#0001', displayName: 'Me' },
      sessionId: 'session',
      secretNonce: 'nonce',
      features,
    })

  const sentOf = <Type extends ClientFrame['type']>(type: Type) =>
    sent.filter((frame): frame is Extract<ClientFrame, { type: Type }> => frame.type === type)

  return { controller, host, vault, ownPage, gateway, httpPost, clock, sent, sentOf, hear, pass, connect }
}

/** Connected and claimed, with nothing of that left in the records. */
export async function connectedSync(report?: SecretVaultState) {
  const played = playSync(report)
  await played.connect()
  if (played.controller.state.vault?.kind === 'certified') await played.hear({ type: 'secret-claimed' })
  await played.pass(0)
  played.sent.length = 0
  for (const verb of Object.values(played.host)) verb.mockClear()
  return played
}

/** An answer of the vault that comes when the test says so. */
export function lateAnswer<Answer>() {
  let resolve: (answer: Answer) => void = () => {}
  const promise = new Promise<Answer>((settled) => {
    resolve = settled
  })
  return { promise, resolve }
}
