import type { ServerFrame } from '../../../../shared/frames/index.ts'
import { connect } from './connect.ts'
import type { Generation, SyncCore } from './core.ts'
import { setUpSilently } from './first-identity.ts'
import { onSealRequested, onSeals } from './key-seals.ts'
import { onApproverStep, onPairRedeemed } from './runs/approver-steps.ts'
import { onNewcomerStep } from './runs/newcomer.ts'
import { certifiedOf, EMPTY_STATE, type SecretFrame } from './state.ts'
import { maybeUpgrade } from './upgrade.ts'

type Frame<Type> = Extract<ServerFrame, { type: Type }>

export function handleFrame(sync: SyncCore, frame: ServerFrame): void {
  sync.runs.expire()
  sync.replies.offer(frame)
  if (frame.type === 'auth-ok') onAuthOk(sync, frame)
  else if (sync.gen) dispatch(sync, sync.gen, frame)
}

function dispatch(sync: SyncCore, gen: Generation, frame: ServerFrame): void {
  switch (frame.type) {
    case 'features-update':
      onFeatures(sync, gen, frame)
      break
    case 'secret-roster':
    case 'secret-roster-refused':
      gen.overdue.delete(frame.userId)
      break
    case 'secret-roster-changed':
      if (frame.userId === gen.userId) void sync.own.syncOwn({ aikPub: frame.aikPub, epoch: frame.epoch })
      break
    case 'secret-claimed':
      if (frame.refused !== 'already') sync.set({ claimed: frame.refused === undefined })
      break
    case 'secret-notice':
      onNotice(sync, gen, frame)
      break
    case 'secret-key-seals':
      sync.start(gen, onSeals(sync, gen, frame.seals))
      break
    case 'secret-hk-retained':
      if (!sync.ring.running) sync.ring.schedule()
      break
    case 'secret-status':
      onStatus(sync, gen, frame)
      break
    case 'secret-device-waiting':
      sync.hints.onWaiting(frame)
      break
    case 'secret-provision':
      void (sync.state.run?.role === 'newcomer' ? onNewcomerStep : onApproverStep)(sync, gen, frame)
      break
    case 'secret-pair-redeemed':
      onPairRedeemed(sync, frame)
      break
  }
}

/** Nobody waits past the end of a connection. */
function beginGeneration(sync: SyncCore, gen: Generation | null): void {
  sync.gen = gen
  sync.own.settleOwn(false)
  sync.replies.giveUpAll()
  sync.contacts.dropRequests()
}

function onAuthOk(sync: SyncCore, { self, sessionId, secretNonce, features }: Frame<'auth-ok'>): void {
  const gen: Generation = {
    userId: self.id,
    sessionId: sessionId ?? null,
    nonce: secretNonce ?? null,
    overdue: new Set(),
  }
  beginGeneration(sync, gen)
  sync.runs.failIfLive('reconnected')

  const enabled = features?.secretChats === true
  const v2Switch = features?.secretV2 === true
  const { state } = sync
  if (enabled !== state.enabled || state.claimed) sync.set({ enabled, claimed: false })
  if (state.ownSettled) sync.set({ ownSettled: false })
  if (v2Switch !== (state.v2Switch ?? false)) sync.set({ v2Switch })
  if (state.settingUp) sync.set({ settingUp: false })

  if (enabled && gen.nonce) sync.start(gen, connect(sync, gen))
  else void sync.added.refreshOffline(gen)
}

function onFeatures(sync: SyncCore, gen: Generation, { features, secretNonce }: Frame<'features-update'>): void {
  gen.nonce = secretNonce ?? gen.nonce
  const v2Switch = features?.secretV2 === true
  if (v2Switch !== (sync.state.v2Switch ?? false)) {
    sync.set({ v2Switch })
    sync.start(gen, maybeUpgrade(sync, gen))
  }

  const enabled = features?.secretChats === true
  if (enabled === sync.state.enabled) return
  if (!enabled) sync.runs.failIfLive('aborted')
  sync.set({ enabled })
  if (enabled && gen.nonce) sync.start(gen, connect(sync, gen))
}

function onNotice(sync: SyncCore, gen: Generation, { notice, at }: SecretFrame<'secret-notice'>): void {
  sync.notice({ notice, at })
  if (notice.kind !== 'identity-created' && !sync.own.inFlight) void sync.own.syncOwn()
  if (notice.kind === 'hk-bundle' || notice.kind === 'hk-retained') sync.ring.schedule()
  if (notice.kind === 'seal-requested' && notice.sdId) sync.start(gen, onSealRequested(sync, gen, notice.sdId))
}

function onStatus(sync: SyncCore, gen: Generation, status: SecretFrame<'secret-status'>): void {
  sync.set({ status })
  if (!status.hasIdentity) void setUpSilently(sync, gen)
  else if (certifiedOf(sync.state)) sync.start(gen, maybeUpgrade(sync, gen))
}

/** Forgets the sign-in. The vault keeps its store, and a veto goes on. */
export function resetSync(sync: SyncCore): void {
  sync.own.forgetWalk()
  beginGeneration(sync, null)
  sync.added.reset()
  sync.hints.reset()
  sync.contacts.reset()
  sync.runs.reset()
  sync.store.set({ ...EMPTY_STATE })
}
