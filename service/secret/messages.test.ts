/*
 * Sends sealed messages between Ada's two devices and Ben's one through the service and checks who
 * receives which parts, what is refused and what stays stored. Most tests start from a helper that
 * delivers one message and empties the three connections, so that later reads show only what the
 * test itself caused. Many expectations match a whole list of frames, so an extra or missing
 * frame, or another order, fails them as well.
 */
import { expect, test } from 'vitest'
import type { SealedFields } from '../../shared/frames/index.ts'
import { readEnvelope } from '../../shared/frames/secret.ts'
import { newMessageUuid } from '../../shared/secret/ids.ts'
import { extendChain } from '../../shared/secret/testing.ts'
import { newest, only, sealed, secretScene } from '../testing/secret-scene.ts'

/**
 * The nonce is the same for all sends; the tests tell messages apart by their uuid or their stored
 * id.
 */
const sendOf = (toUserId: string, fields: SealedFields) =>
  ({ type: 'secret-dm-send', toUserId, clientNonce: 'nonce', ...fields }) as const

/** Ben has written to Ada once. */
async function withMessage(text = 'the words') {
  const scene = await secretScene()
  const { service, ada, ben, bens, benChain, adaChain, laptop, desktop } = scene
  const uuid = newMessageUuid()
  // The uuid is chosen here and returned, because an edit has to name the message that it changes.
  const fields = sealed(bens.keys, benChain, adaChain, { uuid, payload: { text, allowForwardOut: false } })
  bens.send(sendOf(ada.id, fields))
  // Takes from all three connections, which also clears them. What was heard is kept for tests
  // that look at the first delivery.
  const heard = { bens: await bens.take(), laptop: await laptop.take(), desktop: await desktop.take() }
  return { ...scene, uuid, fields, heard, messageId: service.secretThread(ada.id, ben.id)[0]?.id ?? '' }
}

test('each device gets its own wrap, each account its own history wrap, and a mere login nothing', async () => {
  const { install, ada, ben, bens, laptop, desktop, benChain, adaChain } = await secretScene()
  // A login of Ada's account that has not claimed a device.
  const thief = await install(ada)
  const fields = sealed(bens.keys, benChain, adaChain)
  bens.send(sendOf(ada.id, fields))
  for (const [client, userId] of [
    [bens, ben.id],
    [laptop, ada.id],
    [desktop, ada.id],
  ] as const) {
    const [frame] = await client.takeOnly('dm')
    // Only the sending connection gets the nonce back, to match the echo with what it sent.
    expect(frame?.message.clientNonce).toBe(client === bens ? 'nonce' : undefined)
    // Arrays must match in length here, so exactly one history wrap may arrive: the one for the
    // reader's own account.
    expect(readEnvelope(frame?.message.envelope)).toMatchObject({
      wrap: fields.wraps.find(({ sdId }) => sdId === client.keys.sdId)?.wrap,
      hkWraps: [{ wrap: fields.hkWraps.find((wrap) => wrap.userId === userId)?.wrap }],
    })
  }
  thief.send({ type: 'dm-history-req', withUserId: ben.id, secret: true })
  thief.send({ type: 'secret-backfill-page-req' })
  // Searching the whole output for the ciphertext catches a leak in any frame, whatever its type.
  expect(JSON.stringify(await thief.take())).not.toContain(fields.ct)
})

test('a send is refused unless sender, rosters, audience and signature all hold', async () => {
  const { service, install, ada, ben, eve, laptop, desktop, benChain, adaChain } = await secretScene()
  const sound = sealed(laptop.keys, adaChain, benChain)
  // Ada's own devices only. Sealing to this audience leaves Ben's out, though the message is
  // properly signed.
  const fewer = adaChain.head.roster.devices
  // Each row breaks one condition. In order: no claim, no friendship, a device sending what
  // another one sealed, a ciphertext from another sealing, a wrap taken out, an audience that is
  // too small, and a roster of Ben's that the service has not been given. Only the last is held
  // rather than invalid.
  const cases = [
    [await install(ada), ben.id, sound, 'secret-unavailable'],
    [laptop, eve.id, sound, 'not-friends'],
    [desktop, ben.id, sound, 'invalid'],
    [laptop, ben.id, { ...sound, ct: sealed(laptop.keys, adaChain, benChain).ct }, 'invalid'],
    [laptop, ben.id, { ...sound, wraps: sound.wraps.slice(1) }, 'invalid'],
    [laptop, ben.id, sealed(laptop.keys, adaChain, benChain, { audience: fewer }), 'invalid'],
    [laptop, ben.id, sealed(laptop.keys, adaChain, extendChain(benChain)), 'secret-held'],
  ] as const
  for (const [client, toUserId, fields, reason] of cases) {
    client.send(sendOf(toUserId, fields))
    expect(await client.takeOnly('dm-rejected')).toEqual([
      { type: 'dm-rejected', toUserId, clientNonce: 'nonce', reason },
    ])
  }
  // None of the refused sends may leave a row behind.
  expect(service.secretThread(ada.id, ben.id)).toEqual([])
})

test('after a removal old seals are held and the removed device hears nothing, but a repeat is still echoed', async () => {
  const { service, ada, ben, bens, laptop, desktop, benChain, adaChain, fields, messageId } = await withMessage()
  const without = extendChain(adaChain, { remove: [desktop.keys] })
  await laptop.write({ type: 'secret-roster-publish', ...newest(without) })
  await bens.take()
  // The repeat comes without history wraps and is still sealed to the old roster. It is echoed
  // with the first message's id all the same, so a client that missed the answer can send again
  // after a roster change.
  bens.send(sendOf(ada.id, { ...fields, hkWraps: undefined }))
  // A new message with the same outdated roster is held, which shows that the echo above depends
  // on the message being stored already.
  bens.send(sendOf(ada.id, sealed(bens.keys, benChain, adaChain)))
  expect(await bens.take()).toMatchObject([{ message: { id: messageId } }, { reason: 'secret-held' }])
  bens.send(sendOf(ada.id, sealed(bens.keys, benChain, without)))
  await bens.take()
  // The first message and the one sealed to the new roster; neither the repeat nor the held one
  // adds a row.
  expect(service.secretThread(ada.id, ben.id)).toHaveLength(2)
  // The desktop's earlier copy was taken in the helper, so this covers the repeat and the new
  // message.
  expect(await desktop.takeOnly('dm')).toEqual([])
})

test('a deleted message is gone, and its repeat doesn’t bring it back', async () => {
  const { service, ada, ben, bens, laptop, fields, messageId } = await withMessage()
  // Ada is not the author: her request gets no answer and deletes nothing.
  laptop.send({ type: 'dm-delete', messageId })
  expect(await laptop.take()).toEqual([])
  bens.send({ type: 'dm-delete', messageId })
  bens.send(sendOf(ada.id, fields))
  // The first `dm-deleted` answers the deletion. The repeat is then echoed and followed at once by
  // another `dm-deleted`, so the sender's client settles on the deleted state.
  expect((await bens.take()).map(({ type }) => type)).toEqual(['dm-deleted', 'dm', 'dm-deleted'])
  // Ada's side hears of the deletion once and gets its unread count corrected. The repeat doesn't
  // reach it.
  expect(await laptop.take()).toMatchObject([
    { type: 'dm-deleted' },
    { type: 'read-elsewhere', secret: true, unread: 0 },
  ])
  expect(service.secretThread(ada.id, ben.id)).toEqual([])
})

test('only the author edits, the same message, to a higher number', async () => {
  const { bens, laptop, benChain, adaChain, uuid, messageId } = await withMessage()
  const byBen = (editSeq: number, of = uuid) =>
    sealed(bens.keys, benChain, adaChain, { kind: 'edit', uuid: of, editSeq })
  const second = byBen(2)
  // Number 2 is accepted, and its exact repeat is answered as a success again. Number 1 is then
  // below the stored 2 and stale. Number 3 would be high enough but names another uuid, so it is
  // invalid.
  for (const fields of [second, second, byBen(1), byBen(3, newMessageUuid())]) {
    bens.send({ type: 'secret-dm-edit', messageId, ...fields })
  }
  const edited = { type: 'dm-edited', envelope: { ct: second.ct } }
  expect(await bens.take()).toMatchObject([edited, edited, { reason: 'stale' }, { reason: 'invalid' }])
  laptop.send({
    type: 'secret-dm-edit',
    messageId,
    ...sealed(laptop.keys, adaChain, benChain, { kind: 'edit', uuid, editSeq: 3 }),
  })
  // One `dm-edited` for two sends: a repeated edit is not passed on. Ada's own edit has the right
  // uuid and a higher number, and still fails because she isn't the author.
  expect(await laptop.take()).toMatchObject([edited, { reason: 'not-found' }])
})

test('a secret message is in no plain list, and no plain frame reaches it', async () => {
  const { service, ada, ben, bens, messageId } = await withMessage()
  const ref = `dm:${ada.id}`
  // Four plain frames that name the secret message by its id; each must answer as if there were no
  // such message.
  bens.send({ type: 'dm-history-req', withUserId: ada.id, aroundId: messageId })
  bens.send({ type: 'dm-edit', messageId, newBody: 'plain words' })
  bens.send({ type: 'message-full-req', ref, messageId })
  bens.send({ type: 'dm-send', toUserId: ada.id, body: '', forwardOf: { ref, messageId } })
  expect(await bens.take()).toMatchObject([
    { type: 'dm-history', messages: [] },
    { type: 'message-edit-rejected' },
    { type: 'message-full-unavailable' },
    { reason: 'forward-unavailable' },
  ])
  expect(service.conversations(ben.id)).toEqual([])
})

test('reading and typing are kept apart from the plain thread, and a control record is never unread', async () => {
  const { service, install, ada, ben, bens, laptop, benChain, adaChain, heard } = await withMessage()
  expect(only(heard.bens, 'dm-receipt')).toMatchObject([{ state: 'delivered', secret: true }])
  // A plain message in the same direction, so that the two unread counts can be told apart.
  service.post(ben.id, ada.id, 'plain')
  bens.send(
    sendOf(
      ada.id,
      sealed(bens.keys, benChain, adaChain, { kind: 'control', payload: { text: '', allowForwardOut: true } }),
    ),
  )
  await bens.take()
  // Opens a new connection on each call, because the list is read from the greeting.
  const listed = async () => only((await install(ada)).greeting, 'conversation-list')[0]
  // Three things were sent to Ada, but the secret count is 1: the control record doesn't count,
  // and the plain message belongs to the other list.
  expect(await listed()).toMatchObject({ secretThreads: [{ id: ben.id, unread: 1 }] })

  await bens.take()
  laptop.send({ type: 'dm-typing', toUserId: ben.id, isTyping: true, secret: true })
  // The time is high enough to cover the whole secret thread, so an untouched plain count can't be
  // due to the limit.
  laptop.send({ type: 'dm-read', withUserId: ben.id, upToTs: 8e15, secret: true })
  await laptop.take()
  expect(await bens.take()).toMatchObject([
    { type: 'dm-typing', secret: true },
    { state: 'read', secret: true },
  ])
  // The secret thread is read, while the plain message still counts as unread.
  expect(await listed()).toMatchObject({ secretThreads: [{ unread: 0 }], conversations: [{ unread: 1 }] })
})

test('a page withholds a long ciphertext, which is served for its version only', async () => {
  // Long enough for the ciphertext to exceed what a page includes.
  const { ben, laptop, fields, messageId } = await withMessage('x'.repeat(20_000))
  laptop.send({ type: 'dm-history-req', withUserId: ben.id, secret: true })
  // 0 is the unedited message and is served in full. There is no version 1, so asking for it is
  // stale.
  for (const editSeq of [0, 1]) laptop.send({ type: 'secret-ct-req', messageId, editSeq })
  expect(await laptop.take()).toMatchObject([
    { secret: true, messages: [{ envelope: { ct: '', ctLen: fields.ct.length } }] },
    { ct: fields.ct },
    { reason: 'stale' },
  ])
})

test('after a rotation a row is offered until it has a wrap for the new key', async () => {
  const { laptop, adaChain, fields, messageId } = await withMessage()
  const rotated = extendChain(adaChain, { rotate: true })
  await laptop.write({ type: 'secret-roster-publish', ...newest(rotated) })
  // One item for the replaced key and one for the new key. The wrap is borrowed from the message,
  // as the service checks its shape and not whether it opens.
  const items = rotated.hks.map(({ hkId }) => ({ messageId, editSeq: 0, hkId, wrap: fields.hkWraps[0]?.wrap ?? '' }))
  laptop.send({ type: 'secret-backfill-page-req' })
  laptop.send({ type: 'secret-hk-backfill', items })
  laptop.send({ type: 'secret-backfill-page-req' })
  // The row is offered, the item for the old key is refused, and the accepted one takes the row
  // off the next page.
  expect(await laptop.take()).toMatchObject([
    { rows: [{ id: messageId }] },
    { refused: [{ hkId: items[0]?.hkId, reason: 'stale' }] },
    { rows: [] },
  ])
})
