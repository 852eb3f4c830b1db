/*
 * Plays approvals between installs of one test account, from the first code to the roster that
 * lists the newcomer. Most tests start from `scene`, bring a run to some step with `greet`,
 * `handOver` or direct calls, and then disturb it there. What they check is when a run ends, when
 * it stays open, and that no key or roster leaves the approver after a condition has failed. Runs
 * of version 1 and version 2 are compared where their results differ.
 */
import { describe, expect, test } from 'vitest'
import { b64u } from '../../../../shared/secret/bytes.ts'
import { generateSecretDeviceKeys } from '../../../../shared/secret/keys.ts'
import { buildApprovalQr, parseApprovalQr } from '../../../../shared/secret/provisioning/codes.ts'
import { provisionBytes } from '../../../../shared/secret/provisioning/frame.ts'
import { rosterDeviceOf } from '../../../../shared/secret/roster/signed.ts'
import { VIA } from '../../../../shared/secret/roster/types.ts'
import { greet, handOver, must, read, send, TestAccount } from '../test-account.ts'
import type { TestInstall } from '../test-vault.ts'
import { fitting } from './key-frame.ts'

const TICKET = `p_${'A'.repeat(22)}`

/**
 * The laptop is certified already, while the newcomer is a bare install that no roster lists yet.
 */
async function scene({ v2 = true } = {}) {
  const alice = new TestAccount()
  const laptop = await alice.first({ v2 })
  return { alice, laptop, newcomer: alice.install(), approving: laptop.vault.approving }
}

const labelsAt = ({ record }: TestInstall) => record.ownPin?.devices.map(({ label }) => label)

describe('a whole approval', () => {
  test.each([
    { v2: true, earlier: 'before' },
    { v2: false, earlier: null },
  ])(
    'by typed code (version 2: $v2) lets the newcomer read, and the friend is asked nothing',
    async ({ v2, earlier }) => {
      const { alice, laptop, newcomer } = await scene({ v2 })
      const bob = await new TestAccount('bob', alice.directory).first()
      // Sent before the newcomer is listed. A version-2 key frame carries the history key, so the
      // newcomer can read this one later; in version 1 it stays unreadable and gives null.
      const before = await send(bob, 'alice', 'before')
      await laptop.syncContact('bob')
      // Set on the laptop alone. The newcomer can show the contact as verified further down
      // because the key frame carries the pin with its mark.
      await laptop.vault.contacts.setVerified('alice', 'bob', true)

      const { shown, begun } = await greet(laptop, newcomer)
      await alice.land(laptop, await handOver(laptop, newcomer))
      expect((await newcomer.state()).kind).toBe('device')
      await alice.catchUp(newcomer)

      // Each side is shown the other's fingerprint: the laptop asks about the newcomer's, and the
      // newcomer about the laptop's.
      expect(laptop.asked.at(-1)).toMatchObject({ kind: 'approve', fingerprint: shown.fingerprint, via: 'code' })
      expect(newcomer.asked).toEqual([{ kind: 'join', approver: begun.ownFingerprint }])
      expect(await read(newcomer, await send(bob, 'alice', 'after'))).toBe('after')
      expect(await read(newcomer, before)).toBe(earlier)
      expect((await newcomer.syncContact('bob')).pin?.verified).toBe(true)
      expect((await bob.syncContact('alice')).pin?.pendingChange).toBeUndefined()
      // `approveFinish` marks the device as answered on the approver, so the person isn't asked
      // about a device they have just let in.
      expect(await laptop.vault.own.unansweredAdded('alice')).toEqual([])
    },
  )

  // Each flow brings the phone to the point where it has a hello to send. They differ in who shows
  // the first code, and so in who has to answer it.
  const PHONE_FLOWS = {
    // The phone shows its code first, so the laptop's offer has to travel back to it before a
    // hello exists.
    async scan(laptop: TestInstall, phone: TestInstall) {
      const { qr } = await phone.vault.joining.joinBegin('alice', 'Phone', 'android')
      const begun = await laptop.vault.approving.approveBegin('alice', { kind: 'qr', raw: qr })
      return must(await phone.vault.joining.joinOffer('approver', must('offer' in begun && begun.offer)))
    },
    // The laptop's link already holds what the phone needs, so the hello follows in one step.
    async link(laptop: TestInstall, phone: TestInstall) {
      const begun = await laptop.vault.approving.approveBegin('alice', { kind: 'link' })
      return phone.vault.joining.joinFromLink('alice', must('link' in begun && begun.link), 'Phone', 'android')
    },
    async pair(laptop: TestInstall, phone: TestInstall) {
      const { pairQr } = await laptop.vault.approving.approveBegin('alice', { kind: 'pair', ticket: TICKET })
      return must(await phone.vault.joining.joinFromPair('alice', pairQr, 'Phone', 'android'))
    },
  }

  // The link in version 1 expects no `via`, since `approveFinish` records the way in just for a
  // version-2 run.
  test.each([
    ['scan', true, VIA.scan],
    ['link', true, VIA.link],
    ['link', false, undefined],
    ['pair', true, VIA.pair],
  ] as const)('by %s (version 2: %s) lists a phone', async (flow, v2, via) => {
    const { alice, laptop, newcomer: phone, approving } = await scene({ v2 })
    await approving.approveHello('newcomer', (await PHONE_FLOWS[flow](laptop, phone)).hello)
    // A yes before the server has named the session yields null but leaves the run open. The
    // consent inside `handOver` can therefore succeed once the session is known.
    if (flow !== 'scan') expect(await approving.approveConsent()).toBeNull()
    await approving.approveExpectSession('newcomer')
    await alice.land(laptop, await handOver(laptop, phone))

    expect((await phone.syncOwn()).state.kind).toBe('certified')
    expect(phone.record.ownPin?.devices.find(({ label }) => label === 'Phone')?.via).toBe(via)
    // In the scan flow the phone must confirm the approver whose offer came back to it. In the
    // other two it took the code from the laptop itself and asks nothing.
    expect(phone.asked).toHaveLength(flow === 'scan' ? 1 : 0)
  })
})

describe('hellos', () => {
  test('a second phone that scans the pair code during the question stops the run, and nothing is sent', async () => {
    const { alice, laptop, approving } = await scene()
    const { pairQr } = await approving.approveBegin('alice', { kind: 'pair', ticket: TICKET })
    const scan = async () =>
      must(await alice.install().vault.joining.joinFromPair('alice', pairQr, 'P', 'android')).hello
    // Both phones read the same code, so both hellos prove knowledge of the run's secret and
    // differ in the device they name.
    const [first, second] = [await scan(), await scan()]
    await approving.approveExpectSession('one')
    await approving.approveHello('one', first)
    const verdicts: string[] = []
    // Runs while the question is open. The first phone's repeat is merely "bad", because a hello
    // can't be replaced during the question, but another device's hello ends the run. The yes
    // returned afterwards then finds no run to act on.
    laptop.answer = async () => {
      verdicts.push(
        (await approving.approveHello('one', first)).kind,
        (await approving.approveHello('two', second)).kind,
      )
      return true
    }
    expect(await approving.approveConsent()).toBeNull()
    expect(verdicts).toEqual(['bad', 'compromised'])
  })

  test('a link answered by another session than the one that redeemed it is compromised', async () => {
    const { newcomer, approving } = await scene()
    const begun = await approving.approveBegin('alice', { kind: 'link' })
    const { hello } = await newcomer.vault.joining.joinFromLink(
      'alice',
      must('link' in begun && begun.link),
      'P',
      'android',
    )
    // Accepted for now, because no session is expected yet. The mismatch shows when the server
    // names the one that redeemed the link.
    await approving.approveHello('thief', hello)
    expect(await approving.approveExpectSession('newcomer')).toBe('compromised')
    await expect(approving.approveConsent()).rejects.toThrow('no run')
  })

  test('a scanned QR admits only the device that it names', async () => {
    const { laptop, newcomer, approving } = await scene()
    const { qr } = await newcomer.vault.joining.joinBegin('alice', 'Desktop', 'desktop')
    // A code with the newcomer's secret but the laptop's device id. The hello that follows checks
    // out against the secret, and is still turned down because its `nSdId` isn't the one in the
    // code.
    const raw = buildApprovalQr('alice', laptop.device.sdId, must(parseApprovalQr(qr)).secret)
    const begun = await approving.approveBegin('alice', { kind: 'qr', raw })
    const { hello } = must(await newcomer.vault.joining.joinOffer('approver', must('offer' in begun && begun.offer)))
    expect(await approving.approveHello('newcomer', hello)).toEqual({ kind: 'bad' })
  })

  test('five bad ones silence a session, and twenty close the run', async () => {
    const { laptop, newcomer, approving } = await scene()
    const { hello } = await greet(laptop, newcomer)
    const kinds: string[] = []
    // Nineteen bad hellos over four sessions: s0, s1 and s2 reach five each, and s3 has four.
    for (let count = 0; count < 19; count++) kinds.push((await approving.approveHello(`s${count % 4}`, 'AAAA')).kind)
    // Even a good hello from s0 is turned away now, before it is checked, and it doesn't add to
    // the total.
    kinds.push((await approving.approveHello('s0', hello)).kind)
    expect(new Set(kinds)).toEqual(new Set(['bad']))
    // The fifth from s3 is the twentieth of the run, which closes it.
    expect(await approving.approveHello('s3', 'AAAA')).toEqual({ kind: 'closed' })
  })

  test('an offer that the server cut down to version 1 ends in "needs-update", never in a key', async () => {
    const { laptop, newcomer, approving } = await scene()
    const { offer } = await greet(laptop, newcomer)
    // Keeps 145 bytes in all: a version byte of 1, then bytes 1 to 144 of the real offer. The
    // newcomer answers it as version 1, and the approver's version-2 run recognises that answer.
    const cut = b64u(Uint8Array.of(1, ...must(provisionBytes(offer)).subarray(1, 145)))
    const { hello } = must(await newcomer.vault.joining.joinOffer('approver', cut))
    expect(await approving.approveHello('newcomer', hello)).toEqual({ kind: 'refused', reason: 'needs-update' })
    await expect(approving.approveConsent()).rejects.toThrow('no run')
  })

  // With the laptop, 15 others make 16 devices. The "known" row has a full roster as well, which
  // shows that a burned id is reported before the lack of room.
  test.each([
    ['full', 15, {}],
    ['known', 15, { burnt: true }],
    ['duplicate-key', 1, { sameKey: true }],
  ])('a newcomer is refused as %s', async (reason, others, { burnt, sameKey }: Record<string, boolean>) => {
    const { laptop, newcomer } = await scene()
    const { sdId } = await newcomer.vault.joining.joinBegin('alice', 'Desktop', 'desktop')
    const ownPin = must(laptop.record.ownPin)
    // Just the `xPub` is shared. The device id has to differ, or the refusal would be "known"
    // instead of "duplicate-key".
    const keys = () => ({ ...generateSecretDeviceKeys(), ...(sameKey && { xPub: newcomer.device.xPub }) })
    const more = Array.from({ length: others }, () => rosterDeviceOf(keys(), 'Other', 'desktop', 0, 1))
    await laptop.patch({
      ownPin: { ...ownPin, devices: [...ownPin.devices, ...more] },
      burnedSdIds: burnt ? [sdId] : [],
    })
    expect((await greet(laptop, newcomer)).verdict).toEqual({ kind: 'refused', reason })
  })
})

describe('consent', () => {
  type Scene = Awaited<ReturnType<typeof scene>>
  // Each entry is something that happens after the question was put and before the yes is acted
  // on.
  const MEANWHILE: Record<string, (scene: Scene) => unknown> = {
    'the minute is over': ({ alice }) => Object.assign(alice.directory, { now: alice.directory.now + 60_001 }),
    'the page ends the run': ({ laptop }) => laptop.vault.endRun(),
    'the person signs out': ({ laptop }) => laptop.vault.signOut(),
    'the keys are disowned': ({ laptop }) => laptop.patch({ keysChangedNo: [must(laptop.record.ownPin).aikPub] }),
    'the history key is not at hand': ({ laptop }) => laptop.patch({ hk: undefined }),
    'the run ends while the record is read': ({ laptop: { store, vault } }) => {
      // Wraps the store so that the run ends as soon as a read settles. It covers the gap between
      // the first check after the yes and the one after the contacts were loaded.
      const { get } = store
      store.get = (key) => get(key).finally(() => vault.endRun())
    },
  }

  test.each(Object.entries(MEANWHILE))('a yes sends no key when %s', async (_, happen) => {
    const played = await scene()
    await greet(played.laptop, played.newcomer)
    // The event finishes first, and then the person says yes.
    played.laptop.answer = () => Promise.resolve(happen(played)).then(() => true)
    expect(await played.approving.approveConsent()).toBeNull()
    await expect(played.approving.approveConsent()).rejects.toThrow('no run')
  })

  test('a no sends no key', async () => {
    const { laptop, newcomer, approving } = await scene()
    await greet(laptop, newcomer)
    laptop.answer = async () => false
    expect(await approving.approveConsent()).toBeNull()
  })

  test('a pin that is too large is skipped, and smaller ones after it are carried', () => {
    // With a budget of 10, 4 leaves 6, 7 is skipped, 5 leaves 1, 2 is skipped, and 1 uses up the
    // rest.
    expect(fitting([4, 7, 5, 2, 1], 10, (size) => size)).toEqual([4, 5, 1])
  })
})

describe('the roster that lists the newcomer', () => {
  // Goes as far as the newcomer's confirmation and leaves `approveFinish` to the test.
  async function confirmed(played: Awaited<ReturnType<typeof scene>>) {
    await greet(played.laptop, played.newcomer)
    const { key } = must(await played.approving.approveConsent())
    return must(await played.newcomer.vault.joining.joinKey('approver', key)).confirm
  }

  test('is not signed for another session, and a wrong confirmation ends the run', async () => {
    const played = await scene()
    const confirm = await confirmed(played)
    // Another session gets null and the run stays open. The wrong confirmation from the right
    // session is what ends it, so the correct one afterwards comes too late.
    expect(await played.approving.approveFinish('thief', confirm)).toBeNull()
    expect(await played.approving.approveFinish('newcomer', b64u(new Uint8Array(33).fill(1)))).toBeNull()
    await expect(played.approving.approveFinish('newcomer', confirm)).rejects.toThrow('no run')
  })

  test('is not signed in version 1 on a head that was upgraded during the run', async () => {
    const played = await scene({ v2: false })
    const confirm = await confirmed(played)
    // The head turns to version 2 while the run is still version 1, so the two no longer match
    // when the roster is due.
    await played.alice.land(played.laptop, await played.laptop.vault.publishing.upgradeV2('alice'))
    expect(await played.approving.approveFinish('newcomer', confirm)).toBeNull()
  })

  test.each([true, false])('is signed again, once, when another device moved the head (version 2: %s)', async (v2) => {
    const { alice, laptop, newcomer, approving } = await scene({ v2 })
    // The tablet is there to make the competing change from a device other than the laptop.
    const tablet = await alice.add(laptop, 'Tablet')
    await greet(laptop, newcomer)
    const loser = must(await handOver(laptop, newcomer))
    // Takes the epoch for which the laptop has already signed, so the laptop's frame can't be
    // published any more.
    await alice.add(tablet, 'Phone')
    expect(alice.publish(laptop, loser)).toBe(false)

    // Needed before the retry: as long as the laptop's own head hasn't moved past the epoch noted
    // at approval, `approveRetry` gives null.
    await laptop.syncOwn()
    await alice.land(laptop, await approving.approveRetry('alice'))
    expect((await newcomer.syncOwn()).state.kind).toBe('certified')
    expect(labelsAt(newcomer)?.sort()).toEqual(['Desktop', 'Laptop', 'Phone', 'Tablet'])
    // The first retry used up the remembered device.
    expect(await approving.approveRetry('alice')).toBeNull()
  })

  test('blocks the next approval until it is seen to land, and then needs no retry', async () => {
    const { alice, laptop, newcomer, approving } = await scene()
    await greet(laptop, newcomer)
    const frame = await handOver(laptop, newcomer)
    // The signed frame is still held on the head, and a second change on the same head would
    // compete with it.
    await expect(approving.approveBegin('alice', { kind: 'link' })).rejects.toThrow('a change is pending')
    await alice.land(laptop, frame)
    expect(await approving.approveRetry('alice')).toBe('listed')
  })
})
