// Brings an account's secret chats back on a new install, with the recovery key alone.
import { errorText } from '../../../../shared/errors.ts'
import { NO_ROOM_ERROR } from '../../../../shared/secret/error.ts'
import type { PinAsk } from '../../../../shared/secret/pins/types.ts'
import { guardedAnswer } from '../../../ground/gateway/guarded.ts'
import type { RestoreInput, SecretHost } from '../host.ts'
import { askFrom, askPage, MAX_PAGES } from './chain-pages.ts'
import type { Session, SyncCore } from './core.ts'
import { driveRing } from './ring.ts'
import { runLive } from './runs/view.ts'
import { certifiedOf } from './state.ts'
import { outcomeOf, type WriteResult, wasRefused } from './writes.ts'

/**
 * Only an attempt that ends in `HEAD_MOVED` is repeated, so other failures end the restore at the
 * first try.
 */
const ATTEMPTS = 3

const RESTORE_VERBS = [
  'restoreBegin',
  'restoreBlob',
  'restorePage',
  'restoreRingStep',
  'restorePublish',
  'restoreRefused',
  'restoreEnd',
] as const

type RestoreHost = SecretHost & Required<Pick<SecretHost, (typeof RESTORE_VERBS)[number]>>

export type RestoreOutcome =
  /** `stale`: the blob's history key was no longer the account's newest. */
  | { kind: 'ok'; stale: boolean }
  | { kind: 'code' | 'blob' | 'refused'; reason: string }
  | { kind: 'walk'; verdict: 'unanswered' | 'out-of-date' | 'rollback' | 'replaced' }
  | { kind: 'declined' }

interface Restore extends Session {
  sync: SyncCore
  host: RestoreHost
}

const UNANSWERED: RestoreOutcome = { kind: 'refused', reason: 'unanswered' }
/**
 * `takeCodeAndTry` compares this object by reference. Another literal with the same two fields
 * would not lead to a new attempt.
 */
const HEAD_MOVED: RestoreOutcome = { kind: 'refused', reason: 'stale' }

/**
 * The restore verbs are optional on a host. All seven must be there before the host is narrowed,
 * as a restore calls them without further checks.
 */
const canRestore = (host: SecretHost): host is RestoreHost => RESTORE_VERBS.every((verb) => host[verb])

export function restore(sync: SyncCore, input: RestoreInput): Promise<RestoreOutcome> {
  // A second call during a restore gets the promise of the first one, and its own `input` is not
  // used.
  if (sync.restoring) return sync.restoring
  const showingOnly = sync.runs.showingOnly()
  if (showingOnly === null) return Promise.resolve({ kind: 'code', reason: 'state' })
  if (showingOnly) sync.runs.cancel()
  // The promise is kept on `sync` so that the newcomer's entry points can see a restore under way
  // and hold back. It is cleared on success and on failure, or no later restore could start.
  sync.restoring = restoreRun(sync, input).finally(() => {
    sync.restoring = null
  })
  return sync.restoring
}

async function restoreRun(sync: SyncCore, input: RestoreInput): Promise<RestoreOutcome> {
  // Outside the `try`: if this throws, the restore rejects before there is anything to end in the
  // host.
  const session = sync.need()
  const { host } = sync
  if (!canRestore(host)) return { kind: 'refused', reason: 'invalid' }
  try {
    return await takeCodeAndTry({ ...session, sync, host }, input)
  } catch (error) {
    if (errorText(error).includes(NO_ROOM_ERROR)) return { kind: 'refused', reason: 'no-room' }
    sync.hostFailed(session.gen, error)
    return UNANSWERED
  } finally {
    // Runs after a refused code and after an error too, so past the host check each path out tells
    // the host that the restore is over.
    await guardedAnswer('ending the restore', () => host.restoreEnd(session.userId))
  }
}

async function takeCodeAndTry(run: Restore, input: RestoreInput): Promise<RestoreOutcome> {
  const { sync, host, userId } = run
  const { label, platform } = sync.deps.device()
  const begun = await host.restoreBegin(userId, input, label, platform)
  if (!begun.ok) return { kind: 'code', reason: begun.reason }
  // A run may have gone live while `restoreBegin` was awaited. It is cancelled only now that the
  // code was taken, so a mistyped code doesn't end it.
  if (runLive(sync.state.run)) sync.runs.cancel()

  // Starting from `HEAD_MOVED` lets the loop run at least once. Stale, stale, ok makes three
  // attempts and returns ok; a third stale is returned as the refusal.
  let outcome = HEAD_MOVED
  for (let attempts = 0; outcome === HEAD_MOVED && attempts < ATTEMPTS; attempts++) outcome = await attempt(run)
  return outcome
}

/**
 * One full try: fetch the blob, open it, walk the roster chain, drive the history keys, publish,
 * then judge by the chain. It starts over from the blob each time, because a moved head can make
 * what was read before out of date. Liveness is checked again after long waits, so nothing is
 * published for a connection that has gone.
 */
async function attempt(run: Restore): Promise<RestoreOutcome> {
  const { sync, host, gen, userId } = run
  if (!sync.live(gen)) return UNANSWERED
  const served = await sync.replies.awaitReply({ type: 'secret-recovery-req' }, ['secret-recovery'])
  if (!served) return { kind: 'walk', verdict: 'unanswered' }
  if (served.refused !== undefined) return { kind: 'blob', reason: served.refused }
  const opened = await host.restoreBlob(userId, served.blob ?? null, served.updatedAt)
  if (!opened.ok) return { kind: 'blob', reason: opened.reason }

  const verdict = await sync.own.lend(() => restoreWalk(run, opened.ask))
  // A walk without a verdict gives null, which is reported as "unanswered".
  if (verdict?.kind !== 'ok') return { kind: 'walk', verdict: verdict?.kind ?? 'unanswered' }
  // The result isn't looked at. A null can mean that the connection changed, and the next line
  // tests that directly.
  await driveRing(sync, gen, (step) => host.restoreRingStep(userId, step))
  if (!sync.live(gen)) return UNANSWERED

  const oldClaims = notClaimedSince(sync, verdict.blobUpdatedAt)
  const frame = await host.restorePublish(userId, run.sessionId, run.nonce, { oldClaims })
  if (!frame) return { kind: 'declined' }
  if (!sync.live(gen)) return UNANSWERED

  const { roster, sig, claimSig, recAuthSig, keys, blob, revokeSdIds, link } = frame
  const fields = { roster, sig, claimSig, recAuthSig, keys, blob, link, ...(revokeSdIds.length > 0 && { revokeSdIds }) }
  return judge(run, await sync.writes.result({ type: 'secret-recovery-restore', ...fields }), verdict.stale)
}

/**
 * Feeds roster pages to the host, which answers each with either the next place to ask from or a
 * final verdict. Null means that the walk stopped early: no roster page came, the connection
 * changed, or `MAX_PAGES` was reached.
 */
async function restoreWalk({ sync, host, gen, userId }: Restore, first: PinAsk) {
  let ask = first
  for (let pages = 0; pages < MAX_PAGES && sync.live(gen); pages++) {
    const page = await askPage(sync, gen, userId, askFrom(ask.aikPub, ask.sinceEpoch))
    if (page?.type !== 'secret-roster') break
    const step = await host.restorePage(userId, page)
    if (!('ask' in step)) return step.verdict
    ask = step.ask
  }
  return null
}

/**
 * Lists the devices whose last claim is older than `since`. With `since` 100, a claim at 90 is
 * listed and one at 100 is not; a device without a claim counts as 0 and is listed. Without a time
 * or a status the list is empty, so no device is called old for lack of data.
 */
function notClaimedSince({ state }: SyncCore, since: number | undefined): string[] {
  if (since === undefined || !state.status) return []
  return state.status.devices.filter(({ lastClaimAt = 0 }) => lastClaimAt < since).map(({ sdId }) => sdId)
}

/** The own chain decides. After a lost answer the vault keeps its frame, and a later walk adopts it if it landed. */
async function judge(
  { sync, host, gen, userId }: Restore,
  result: WriteResult,
  stale: boolean,
): Promise<RestoreOutcome> {
  const chainRead = await sync.own.syncOn(gen)
  if (!sync.live(gen)) return UNANSWERED
  // Tested before the write's result: a restore whose answer was lost, or even refused, still
  // counts as ok when the chain certifies this device.
  if (certifiedOf(sync.state)) {
    sync.ring.schedule()
    return { kind: 'ok', stale }
  }
  if (!wasRefused(result)) return UNANSWERED
  const reason = outcomeOf(result)
  // The host hears of the refusal only after the chain was read. Without that read, the frame may
  // have landed, so the host isn't told to treat it as refused.
  if (!chainRead) return { kind: 'refused', reason }
  await host.restoreRefused(userId, reason)
  return reason === 'stale' ? HEAD_MOVED : { kind: 'refused', reason }
}
