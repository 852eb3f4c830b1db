// After a restore, the account's own signed messages say which identity each contact had. They are judged against the
// own head from before the restore, since the restore removed the devices that signed them.
import type { SeedContext } from '../../../../../bridge/secret-records.ts'
import type { ChatMessage } from '../../../../../shared/frames/index.ts'
import { readEnvelope } from '../../../../../shared/frames/secret.ts'
import { guardedAnswer } from '../../../../ground/gateway/guarded.ts'
import { REPLY_MS } from '../../identity/replies.ts'
import { certifiedOf } from '../../identity/state.ts'
import type { DmCore, Generation } from '../core.ts'
import { rowTime } from '../rows.ts'
import { askHkContext, loadCryptography, type ThreadContext, threadContext } from '../vault.ts'

const PAGES_PER_THREAD = 3
/**
 * Waited before each page, so a thread that uses all three spends at least 750 ms of the vault's
 * window.
 */
const PAGE_PAUSE_MS = 250

interface Pass {
  dms: DmCore
  gen: Generation
  /** Not above 0 once the vault's window or the connection has ended. */
  msLeft(): number
}

export async function seedRestored(dms: DmCore, gen: Generation): Promise<void> {
  if (gen.seeded) return
  // Set before the first await, so that a second call on the same connection returns at once. It
  // stays set after a failure, so there is one attempt per connection.
  gen.seeded = true
  const seed = await guardedAnswer('asking whether contacts need seeding', () =>
    dms.host.restoreSeedContext(gen.userId),
  )
  if (!seed || !dms.live(gen)) return

  await guardedAnswer('seeding contacts', () => seedThreads(dms, gen, seed))
  if (!dms.live(gen)) return
  // Also reached when the time ran out or no contact was seeded, as long as the connection lives.
  await guardedAnswer('ending the seeding', () => dms.host.seedEnd(gen.userId))
  dms.chains.refetchOpen()
}

async function seedThreads(dms: DmCore, gen: Generation, { pin, until }: SeedContext): Promise<void> {
  const pass: Pass = { dms, gen, msLeft: () => (dms.live(gen) ? until - dms.clock.now() : 0) }
  // The peer's pin is left null, since their identity is what the pass is to find out.
  const pins = { sdId: certifiedOf(dms.identity.state)?.sdId ?? '', own: pin, peer: null }
  const hks = await askHkContext(dms.host, gen.userId)
  for (const { id: peerId } of dms.state.threads) {
    if (pass.msLeft() <= 0) return
    const context = threadContext(dms.host, { myUserId: gen.userId, peerId }, pins, hks)
    // No chain is fetched for a row here, so `fetched` is set from the start. The replaced
    // `unwrap` asks the vault for nothing.
    await seedThread(pass, { ...context, fetched: true, unwrap: async () => null })
  }
}

async function seedThread(pass: Pass, context: ThreadContext): Promise<void> {
  const { dms, gen } = pass
  let oldest: ChatMessage | undefined
  for (let pages = 0; pages < PAGES_PER_THREAD; pages++) {
    await dms.sleep(PAGE_PAUSE_MS)
    if (pass.msLeft() <= 0) return
    // The wait is cut to the time left, so a silent server can't hold the pass beyond the window.
    const page = await dms.pages.readAside(context.peerId, oldest, Math.min(REPLY_MS, pass.msLeft()))
    if (!page) return
    for (const record of page.newestFirst) {
      // One seeded message is enough for a contact, and the newest usable one wins because the
      // rows come newest first.
      if (!dms.live(gen) || (await seedFrom(pass, context, record))) return
      await dms.deps.yieldEvery?.()
    }
    oldest = page.newestFirst.at(-1)
    // After an empty page `oldest` is undefined, and the next request would ask for the newest
    // page again.
    if (!page.hasMore || !oldest) return
  }
}

async function seedFrom({ dms, gen }: Pass, context: ThreadContext, record: ChatMessage): Promise<boolean> {
  if (record.fromUserId !== gen.userId || !record.envelope) return false
  const envelope = await dms.ciphertexts.complete(gen, record.id, readEnvelope(record.envelope))
  // A ciphertext that can't be had now is passed over, not waited for; an older own message may do
  // as well.
  if (!envelope || envelope === 'later') return false
  const { openMessage, ctHashB64 } = await loadCryptography()
  const opened = await openMessage(envelope, { ...context, rowAt: rowTime(record) })
  if (!opened.ok || opened.warnings.length > 0 || !dms.live(gen)) return false
  const row = { header: envelope.header, ctHash: ctHashB64(envelope.ct), sig: envelope.sig }
  const seeded = await guardedAnswer('seeding a contact', () => dms.host.seedContact(gen.userId, context.peerId, row))
  // A refusal or a missing answer counts as not seeded, so the caller tries the next older row.
  return seeded === true
}
