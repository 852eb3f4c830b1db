/*
 * Plays the service against connections of one account to check how seals and history key bundles
 * are handed out. A helper extends a chain by one new history key and builds the publish frame for
 * it, and each test has the laptop publish such frames, then looks at what the laptop, the desktop
 * or a further login is served. The chain a rotation returns must feed the next one, since each
 * step builds on the head before it.
 */
import { expect, test } from 'vitest'
import { b64u } from '../../shared/secret/bytes.ts'
import { sealHkBundle } from '../../shared/secret/history/bundle.ts'
import { sealKeySeal } from '../../shared/secret/history/key-seal.ts'
import { SECRET_HK_RETAINED_MAX } from '../../shared/secret/limits.ts'
import { extendChain, makeHk, type TestChain, type TestDevice } from '../../shared/secret/testing.ts'
import { newest, only, secretScene } from '../testing/secret-scene.ts'

function rotation(before: TestChain, by: TestDevice, to: TestDevice) {
  const chain = extendChain(before, { rotate: true })
  // The fallback keeps the destructuring typed; after a rotation the last entry is the key just
  // made.
  const { hkId, hkPub, sk } = chain.hks.at(-1) ?? makeHk()
  const { userId, current } = chain
  const seal = sealKeySeal({ userId, ...current, hkId, sdId: to.sdId }, b64u(to.xPub), { hkSk: sk })
  // The bundle takes `before.hks`, the keys up to the replaced one, and seals them to the new
  // public key, so whoever gets the new key can reach the older ones.
  const keys = { seals: [{ sdId: to.sdId, seal }], hkBundle: sealHkBundle(before.hks, userId, hkPub, by.sdId) }
  return { chain, hkId, keys, frame: { type: 'secret-roster-publish', ...newest(chain), keys } as const }
}

test('a seal reaches its own device, unasked, and no other connection', async () => {
  const { install, ada, laptop, desktop, adaChain } = await secretScene()
  const { frame, keys, hkId } = rotation(adaChain, laptop.keys, desktop.keys)
  await laptop.write(frame)
  const served = [{ seals: [{ epoch: 3, hkId, seal: keys.seals[0]?.seal }] }]
  expect(await desktop.takeOnly('secret-key-seals')).toMatchObject(served)
  const again = await install(ada, desktop.keys)
  // Both get an empty list for different reasons: nothing was sealed to the laptop, and `again`
  // has the desktop's keys but has not claimed them yet.
  for (const client of [laptop, again]) {
    client.send({ type: 'secret-key-seals-req' })
    expect(await client.takeOnly('secret-key-seals')).toMatchObject([{ seals: [] }])
  }
  expect(only(await again.claim(), 'secret-key-seals')).toMatchObject(served)
})

test('bundles under a replaced key stay until every device has acknowledged them', async () => {
  const { install, ada, laptop, desktop, adaChain } = await secretScene()
  const first = rotation(adaChain, laptop.keys, desktop.keys)
  const second = rotation(first.chain, laptop.keys, desktop.keys)
  for (const { frame } of [first, second]) await laptop.write(frame)
  const thief = await install(ada)
  // Both frames go out together. The put is answered first, so the last frame taken is the answer
  // about the bundles.
  const afterAck = async (client: typeof laptop) => {
    client.send({ type: 'secret-hk-bundle-put', hkId: second.hkId, openedRetained: [first.hkId] })
    client.send({ type: 'secret-hk-bundles-req', hkId: first.hkId })
    return (await client.take()).at(-1)
  }
  const kept = { bundles: [{ madeBySdId: laptop.keys.sdId, fromPublish: true }] }
  expect(await afterAck(laptop)).toMatchObject(kept)
  // The thief has no claim, so its acknowledgement counts for nothing, and the desktop's is still
  // lacking.
  expect(await afterAck(thief)).toMatchObject(kept)
  expect(await afterAck(desktop)).toMatchObject({ reason: 'stale' })
})

test('beyond the limit the oldest bundles go, and a device that missed them is told', async () => {
  const { laptop, desktop, adaChain } = await secretScene()
  let chain = adaChain
  // The first rotation retires nothing, as no bundle lies under the starting key. The other limit
  // + 1 rotations retire one key each, which is one too many, so exactly `hks[1]` is evicted.
  for (let count = 0; count < SECRET_HK_RETAINED_MAX + 2; count++) {
    const next = rotation(chain, laptop.keys, desktop.keys)
    laptop.send(next.frame)
    chain = next.chain
  }
  await laptop.take()
  desktop.send({ type: 'secret-hk-retained-req' })
  const [listing] = await desktop.takeOnly('secret-hk-retained')
  expect(listing?.retained).toHaveLength(SECRET_HK_RETAINED_MAX)
  expect(listing?.evicted).toEqual([{ hkId: chain.hks[1]?.hkId, makerSdId: laptop.keys.sdId }])
})
