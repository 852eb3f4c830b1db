// The device that wants to read the account's secret chats.
import type { LinkMaterial } from '../../../../../bridge/secret-records.ts'
import type { Generation, SyncCore } from '../core.ts'
import type { SecretFrame } from '../state.ts'
import type { OpenRun } from './runs.ts'
import type { SecretRun } from './view.ts'

/**
 * Each try waits up to `REPLY_MS`, so a silent server holds the scan up for about 30 s.
 */
const REDEEM_TRIES = 2

/** The page shows a code to type on the approver. */
export async function join(sync: SyncCore): Promise<void> {
  const { gen, userId } = sync.need()
  // A new code would compete with the restore for the same device, so the request is dropped
  // without an error.
  if (sync.restoring) return
  const { label, platform } = sync.deps.device()
  const { code, qr, sdId, fingerprint } = await sync.host.joinBegin(userId, label, platform)
  show(sync, gen, sdId, { code, qr, fingerprint })
}

/** The main process shows a QR to scan with the approver. */
export async function joinShown(sync: SyncCore): Promise<'skipped' | undefined> {
  const { gen, userId } = sync.need()
  if (!sync.host.joinShow) throw new Error('this host cannot draw an approval code itself')
  if (sync.restoring) return 'skipped'
  const { label, platform } = sync.deps.device()
  const { sdId, fingerprint } = await sync.host.joinShow(userId, label, platform)
  return show(sync, gen, sdId, { fingerprint, mainDrawn: true })
}

/**
 * The last step of both ways to show a code. A restore may have started while the host made the
 * code, so `restoring` is tested again; the join that the host has begun is then ended there, and
 * no run is opened. A changed connection also opens none, but returns undefined instead of
 * "skipped".
 */
function show(sync: SyncCore, gen: Generation, sdId: string, shown: Partial<SecretRun>): 'skipped' | undefined {
  if (!sync.live(gen)) return
  if (sync.restoring) {
    sync.runs.endInVault()
    return 'skipped'
  }
  sync.runs.open({ role: 'newcomer', phase: 'showing', ...shown })
  sync.runs.provision({ step: 'await', sdId })
}

/** A phone that signed in by scanning the approver's QR. */
export async function joinFromLink(sync: SyncCore, link: LinkMaterial): Promise<void> {
  const { gen, userId } = sync.need()
  const { label, platform } = sync.deps.device()
  const { hello, toSdId, fingerprint } = await sync.host.joinFromLink(userId, link, label, platform)
  if (!sync.live(gen)) return
  // `linkApproverSdId` marks the run as scanned. `onNewcomerStep` needs it to accept a key,
  // because no offer comes first on this path.
  sync.runs.open({ role: 'newcomer', phase: 'answered', fingerprint }, { linkApproverSdId: toSdId })
  sync.runs.provision({ step: 'hello', toSdId, data: hello })
}

/** A signed-in phone that scanned a pair QR. Returns "ok", or why not. */
export async function joinFromPair(sync: SyncCore, raw: string): Promise<string> {
  const { gen, userId } = sync.need()
  const { host, runs } = sync
  if (!host.joinFromPair) return 'disabled'
  const showingOnly = runs.showingOnly()
  // Null means that a run is under way which must not be replaced. A run that merely shows a code
  // gives true and is cancelled in favour of the scan.
  if (sync.restoring || showingOnly === null) return 'busy'
  if (showingOnly) runs.cancel()

  const { label, platform } = sync.deps.device()
  const scanned = await host.joinFromPair(userId, raw, label, platform)
  if (!scanned) return 'not-this-account'
  if (!sync.live(gen)) return 'unanswered'
  // A restore may have begun during the host call, which has already started a join there. That
  // join is ended, as no run exists yet that could do it.
  if (sync.restoring) {
    runs.endInVault()
    return 'busy'
  }

  const { hello, toSdId, fingerprint, ticket } = scanned
  const run = runs.open({ role: 'newcomer', phase: 'answered', fingerprint }, { linkApproverSdId: toSdId })
  const outcome = await redeem(sync, run, ticket)
  // The hello waits for the redeem to succeed, because the approver only asks its person about the
  // session that the server names as the redeemer.
  if (outcome === 'ok') runs.provision({ step: 'hello', toSdId, data: hello })
  else runs.failIfLive(outcome, run)
  return outcome
}

/**
 * Asks again only after silence: with no reply and then ok, the result is "ok", while a refusal is
 * returned at once. A refusal without a reason becomes "disabled".
 */
async function redeem(sync: SyncCore, run: OpenRun, ticket: string): Promise<string> {
  for (let tries = 0; tries < REDEEM_TRIES; tries++) {
    const reply = await sync.replies.awaitReply(
      { type: 'secret-pair-redeem', ticket },
      ['secret-pair-redeem-result'],
      (result) => result.ticket === ticket,
    )
    // Comes before the reply is read, so a run cancelled during the wait gives "unanswered" even
    // if the ticket was redeemed.
    if (!sync.runs.isLive(run)) break
    if (reply) return reply.ok ? 'ok' : (reply.refused ?? 'disabled')
  }
  return 'unanswered'
}

export async function onNewcomerStep(sync: SyncCore, gen: Generation, frame: SecretFrame<'secret-provision'>) {
  const { runs } = sync
  const run = runs.current
  if (!run || !runs.isLive(run)) return
  const { step, fromSession, fromSdId, data = '' } = frame
  // A key is taken from a session whose offer was answered, or from any session if the run began
  // with a scan; the host then decides whether it is good. An abort is held to more: in a scanned
  // run without an offer from that session, it must come from the device named in the QR.
  const answered = run.offerPeers.has(fromSession)
  const scanned = run.linkApproverSdId !== undefined
  try {
    if (step === 'offer') await onOffer(sync, run, fromSession, data)
    if (step === 'key' && (answered || scanned)) await onKey(sync, gen, run, fromSession, data)
    if (step === 'abort' && (answered || (scanned && fromSdId === run.linkApproverSdId))) runs.failIfLive('aborted')
  } catch (error) {
    console.warn(`[secret] the vault failed on a device run's ${step}`, error)
    // Any session of the account can send an offer, so a bad one must not end the run.
    if (step === 'offer') runs.expire()
    else runs.failIfLive('failed', run)
  }
}

async function onOffer({ host, runs }: SyncCore, run: OpenRun, toSession: string, data: string): Promise<void> {
  const answer = await host.joinOffer(toSession, data)
  // An offer that the host doesn't accept changes nothing, so the code stays usable for the next
  // approver.
  if (!answer || !runs.isLive(run)) return
  run.peerSession = toSession
  // Added before the hello goes out, so that the key sent in reply passes the check in
  // `onNewcomerStep`. Earlier peers stay in the set, so several approvers can be answered in one
  // run.
  run.offerPeers.add(toSession)
  // `arm` starts the time limit afresh, as the approver's person now needs time to decide.
  runs.update(run, { approverFingerprint: answer.approverFingerprint, offered: true, expiresAt: runs.arm() })
  runs.provision({ step: 'hello', toSession, data: answer.hello })
}

async function onKey(sync: SyncCore, gen: Generation, run: OpenRun, toSession: string, data: string): Promise<void> {
  const { runs } = sync
  const taken = await sync.host.joinKey(toSession, data)
  if (!sync.live(gen)) return
  // Names `run`, so a newer run opened during the host call isn't failed for this key.
  if (!taken) return runs.failIfLive('not-confirmed', run)
  // Sent even if the run has ended meanwhile, since the key has been taken and the approver
  // publishes the roster only after this confirm.
  runs.provision({ step: 'confirm', toSession, data: taken.confirm })
  if (run === runs.current) runs.stopTimer()
  runs.update(run, { phase: 'listing' })
  // Not awaited: the run stays at "listing" here, and reading the own chain is what can show that
  // the approver's roster has landed.
  void sync.own.syncOwn()
}
