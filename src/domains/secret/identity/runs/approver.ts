// The ways in which a device that reads the secret chats opens a run for another.
import type { LinkMaterial } from '../../../../../bridge/secret-records.ts'
import type { ApproveByCode } from '../../host.ts'
import type { SyncCore } from '../core.ts'

const WAITING = { role: 'approver', phase: 'waiting' } as const

/** The person typed or scanned the newcomer's code. */
export async function approve(sync: SyncCore, how: ApproveByCode): Promise<void> {
  const { gen, userId } = sync.need()
  if (!(await sync.writes.prepare(gen))) {
    if (sync.live(gen)) sync.runs.open({ role: 'approver', phase: 'failed', reason: 'unanswered' })
    return
  }
  const { offer, toSdId, ownFingerprint } = await sync.host.approveBegin(userId, how)
  if (!sync.live(gen)) return
  sync.runs.open({ ...WAITING, ownFingerprint })
  sync.runs.provision({ step: 'offer', data: offer, ...(toSdId && { toSdId }) })
}

/**
 * Returns what to put into the sign-in QR, so that the phone that scans it is approved too. Null while another approval
 * is under way: the QR shows without being asked for, and must not end it.
 */
export async function approveLink(sync: SyncCore): Promise<LinkMaterial | null> {
  const { gen, userId } = sync.need()
  if (!(await sync.writes.prepare(gen)) || sync.runs.isLive(sync.runs.current)) return null
  const { link, ownFingerprint } = await sync.host.approveBegin(userId, { kind: 'link' })
  if (!sync.live(gen)) return null
  sync.runs.open({ ...WAITING, ownFingerprint, link })
  return link ?? null
}

/** Shows a QR to a phone that is signed in already. Returns "ok", "unanswered" or the server's refusal. */
export async function approvePair(sync: SyncCore): Promise<string> {
  const { gen, userId } = sync.need()
  const { runs } = sync
  // Taken first, so that a Cancel while the own chain is read counts too.
  const { seq } = runs
  const isWanted = () => sync.live(gen) && runs.seq === seq
  if (!(await sync.writes.prepare(gen)) || !isWanted()) return 'unanswered'

  const reply = await sync.replies.awaitReply({ type: 'secret-pair-ticket-req' }, ['secret-pair-ticket'])
  if (!reply || !isWanted()) return 'unanswered'
  const { ticket, refused } = reply
  if (!ticket) return refused ?? 'unanswered'

  const { ownFingerprint, pairQr } = await sync.host.approveBegin(userId, { kind: 'pair', ticket })
  if (!isWanted()) {
    runs.endInVault()
    return 'unanswered'
  }
  runs.open({ ...WAITING, ownFingerprint, pair: true, ...(pairQr && { pairQr }) }, { pairTicket: ticket })
  return 'ok'
}
