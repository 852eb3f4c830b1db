// An approver's run from the newcomer's hello to the roster that lists it.
import type { SuccessorFrame } from '../../../../../bridge/secret-records.ts'
import type { Generation, SyncCore } from '../core.ts'
import { certifiedOf, type SecretFrame } from '../state.ts'
import { outcomeOf } from '../writes.ts'
import type { OpenRun } from './runs.ts'
import { runLive, type SecretRun } from './view.ts'

/**
 * Counts the first send too, so an unanswered roster goes out at most four times.
 */
const PUBLISH_TRIES = 4

/**
 * From these phases on the key can't be called back, so a conflict over the ticket is shown on the
 * run instead of ending it.
 */
const KEY_WAS_SENT: ReadonlySet<SecretRun['phase']> = new Set(['sending', 'publishing', 'done'])

/**
 * `step` has already started when it is passed in. A failure is charged to the run it began with,
 * so a run opened since then isn't failed in its place.
 */
async function orFailRun({ runs }: SyncCore, run: OpenRun | null, step: Promise<void>): Promise<void> {
  try {
    await step
  } catch (error) {
    console.warn('[secret] the vault failed in a device run', error)
    runs.failIfLive('failed', run)
  }
}

export async function onApproverStep(sync: SyncCore, gen: Generation, frame: SecretFrame<'secret-provision'>) {
  const run = sync.runs.current
  // Once the roster is signed, nothing that a session says changes the outcome.
  if (!run || !sync.runs.isLive(run) || sync.state.run?.phase === 'publishing') return
  const { step, fromSession, data = '' } = frame
  if (step === 'hello') return orFailRun(sync, run, onHello(sync, run, fromSession, data))
  // `consent` sets `peerSession`, so a confirm or an abort counts only from the session that was
  // put to the person. A hello is taken from any session, as it is how a newcomer makes itself
  // known.
  if (fromSession !== run.peerSession) return
  if (step === 'confirm') return orFailRun(sync, run, onConfirm(sync, gen, run, fromSession, data))
  if (step === 'abort') sync.runs.failIfLive('aborted')
}

async function onHello(sync: SyncCore, run: OpenRun, session: string, data: string): Promise<void> {
  const { runs } = sync
  const hello = await sync.host.approveHello(session, data)
  // A bad hello leaves the run waiting, so a stray session can't end it and the right one can
  // still say hello.
  if (!runs.isLive(run) || hello.kind === 'bad') return
  if (hello.kind === 'compromised') return runs.update(run, { phase: 'compromised' })
  if (hello.kind === 'refused') return runs.update(run, { phase: 'refused', reason: hello.reason })
  if (hello.kind !== 'ok') return runs.update(run, { phase: 'failed' })

  const { sdId, label, platform, fingerprint } = hello
  // Kept because `onConfirm` later looks for this id in the verified list.
  run.approvingSdId = sdId
  runs.update(run, { label, platform, fingerprint })
  const byOwnQr = sync.state.run?.link || sync.state.run?.pair
  // A run by code asks at once. In a QR run the hello can arrive before the server has named the
  // session that redeemed it; it is then parked, and `expectSession` takes it up. A later hello
  // from another unnamed session replaces the parked one.
  if (!byOwnQr || run.linkSession === session) return consent(sync, run, session)
  run.pendingLinkHello = session
  runs.update(run, { phase: 'waiting-session' })
}

async function consent({ host, runs }: SyncCore, run: OpenRun, session: string): Promise<void> {
  run.peerSession = session
  runs.update(run, { phase: 'asking' })
  const yes = await host.approveConsent()
  // The run may have been cancelled or have expired while the person was deciding. A late yes must
  // not send the key.
  if (runs.viewOf(run)?.phase !== 'asking') return
  if (!yes) {
    runs.drop()
    runs.provision({ step: 'abort', toSession: session })
    return runs.update(run, { phase: 'declined' })
  }
  // The key goes to the session named in the host's answer, and the confirm is then expected from
  // that same session.
  run.peerSession = yes.toSession
  runs.update(run, { phase: 'sending' })
  runs.provision({ step: 'key', toSession: yes.toSession, data: yes.key })
}

async function onConfirm(sync: SyncCore, gen: Generation, run: OpenRun, session: string, data: string): Promise<void> {
  const { runs } = sync
  const successor = await sync.host.approveFinish(session, data)
  // Only the connection is checked here, not whether the run is live: once there is a signed
  // successor, it is published even if the run has ended meanwhile.
  if (!sync.live(gen)) return
  if (!successor) {
    // An earlier confirm may already have moved the run to publishing. A second one that yields
    // nothing must not fail it.
    if (runs.isLive(run) && sync.state.run?.phase !== 'publishing') runs.update(run, { phase: 'failed' })
    return
  }
  if (run.approvingSdId) sync.added.approvedHere(run.approvingSdId)
  // The timer belongs to the current run, so an older run that finishes late must leave it alone.
  if (run === runs.current) runs.stopTimer()
  runs.update(run, { phase: 'publishing', expiresAt: undefined })

  const answer = await listNewcomer(sync, gen, successor)
  await sync.own.syncOn(gen)
  if (!sync.live(gen)) return
  // The server's word isn't enough: the device is added when the verified list has it.
  const listed = certifiedOf(sync.state)?.devices.some(({ sdId }) => sdId === run.approvingSdId)
  // Used only if the device isn't listed. An accepted write that the list doesn't show gives
  // "unlisted:unanswered"; a stale one gives "unlisted:stale".
  const reason = `unlisted:${answer === 'ok' ? 'unanswered' : answer}`
  runs.update(run, listed ? { phase: 'done' } : { phase: 'failed', reason })
}

/** The newcomer holds the key by now, so this tries hard. */
async function listNewcomer(sync: SyncCore, gen: Generation, successor: SuccessorFrame): Promise<string> {
  let outcome = 'unanswered'
  for (let tries = 0; outcome === 'unanswered' && tries < PUBLISH_TRIES && sync.live(gen); tries++) {
    outcome = outcomeOf(await sync.writes.publish(successor))
  }
  // Only a stale roster is worth building anew, since sending the same one again would still be
  // stale.
  if (outcome !== 'stale') return outcome

  await sync.own.syncOn(gen)
  // The chain is read first, so that the retry builds on the current head. "listed" means that
  // nothing is left to publish; otherwise the new frame is sent once, and without one the outcome
  // stays "stale".
  const retry = sync.live(gen) && (await sync.host.approveRetry(gen.userId))
  if (!retry || !sync.live(gen)) return outcome
  return retry === 'listed' ? 'ok' : outcomeOf(await sync.writes.publish(retry))
}

/** The server named the session that redeemed the QR. Only that one's hello may reach the question. */
export function linkRedeemed(sync: SyncCore, sessionId: string): Promise<void> {
  const run = sync.runs.current
  return orFailRun(sync, run, expectSession(sync, run, sessionId))
}

async function expectSession(sync: SyncCore, run: OpenRun | null, sessionId: string): Promise<void> {
  // The host is told even without a live run; only the steps after it need one.
  const verdict = await sync.host.approveExpectSession(sessionId)
  if (!run || !sync.runs.isLive(run)) return
  if (verdict === 'compromised') return sync.runs.update(run, { phase: 'compromised' })
  // Set before the parked hello is looked at. If A is parked and B is named, A stays parked, and
  // B's own hello later passes the check in `onHello`.
  run.linkSession = sessionId
  if (run.pendingLinkHello !== sessionId) return
  run.pendingLinkHello = undefined
  await consent(sync, run, sessionId)
}

export function onPairRedeemed(sync: SyncCore, frame: SecretFrame<'secret-pair-redeemed'>): void {
  const { runs } = sync
  const { current } = runs
  const view = runs.viewOf(current)
  if (!view || current?.pairTicket !== frame.ticket) return

  // The order matters: "sending" and "publishing" would also pass the later tests, which would end
  // the run after the key has gone out.
  if (frame.conflict && KEY_WAS_SENT.has(view.phase)) {
    runs.update(current, { conflict: true })
  } else if (frame.conflict && runLive(view)) {
    runs.drop()
    runs.update(current, { phase: 'compromised', reason: 'pair-conflict' })
  } else if (runLive(view)) {
    runs.update(current, { redeemed: true })
    // Not awaited, because `linkRedeemed` handles its own failures by failing the run.
    void linkRedeemed(sync, frame.sessionId)
  }
}
