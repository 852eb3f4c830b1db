/*
 * Checks what happens to words while their seal is still under way, or is being redone, when the
 * connection, the claim or the sign-in changes. Holding back the device list keeps a seal open at
 * a known point; the test then changes the session, answers the fetch, and looks at the returned
 * refusal and the queue.
 */
import { expect, test } from 'vitest'
import { pinnedAt } from '../../../../../shared/secret/pins/test-pages.ts'
import { extendChain, makeDevice } from '../../../../../shared/secret/testing.ts'
import { headerOf } from '../rows.ts'
import { KIT, KIT_PIN, ME, openThread, playThreads, said, settle } from '../test-threads.ts'

/** Connected, with the device list of Kit under way. */
async function askingForKit() {
  const me = playThreads()
  await me.connect()
  me.pin(KIT_PIN)
  // Set after connecting, so that a later seal stops at its wait for the list until answerFetches
  // is called.
  me.link.holdsFetches = true
  return me
}

test('a reconnect in the middle of a seal turns no words away, and sends them once', async () => {
  const me = await askingForKit()
  const sending = Promise.all(['one', 'two'].map((words) => me.controller.send('kit', words)))
  await settle()
  // The new connection ends the session in which both seals began. They must start over in the new
  // one instead of returning a refusal.
  await me.connect()
  await me.answerFetches()
  expect(await sending).toEqual([null, null])
  expect(me.controller.state.pending.map(({ text, state }) => [text, state])).toEqual([
    ['one', 'sending'],
    ['two', 'sending'],
  ])
  expect(me.sentOf('secret-dm-send')).toHaveLength(2)
})

test('an edit that a reconnect overtakes waits for the claim, and is not turned away', async () => {
  const me = await askingForKit()
  await me.page([said('m', 'typo', { by: ME })])
  const editing = me.controller.edit('kit', 'm', 'better words')
  await settle()
  me.setIdentity({ claimed: false })
  await me.answerFetches()
  // Null means accepted: the edit is kept although no frame may go before the claim.
  expect([await editing, me.sentOf('secret-dm-edit')]).toEqual([null, []])
  me.setIdentity({ claimed: true })
  await me.answerFetches()
  expect(me.sentOf('secret-dm-edit')).toHaveLength(1)
})

test('after a sign-out no words come back to be put into a draft', async () => {
  const me = await askingForKit()
  await me.page([said('m', 'typo', { by: ME })])
  const sealing = Promise.all([me.controller.send('kit', 'new words'), me.controller.edit('kit', 'm', 'better words')])
  await settle()
  me.controller.reset()
  // The seals resume only after the reset. A refusal at this point would hand the words back to a
  // caller who has signed out.
  await me.answerFetches('lost')
  expect([await sealing, me.controller.state.pending]).toEqual([[null, null], []])
})

test('a message that is being sent anew doesn’t look failed until the server has left it unanswered', async () => {
  const me = await openThread()
  await me.controller.send('kit', 'hi')
  me.pin(pinnedAt(extendChain(KIT, { add: [makeDevice('Phone')] })))
  await me.connect()
  await me.page([])
  const resealing = () => me.controller.state.pending.map(({ reason, isResealing = false }) => [reason, isResealing])
  const [entry] = me.controller.state.pending
  me.controller.retry(entry?.clientNonce ?? '')
  // The old reason stays on the entry during the search, so isResealing is what tells the display
  // that a retry is running.
  expect(resealing()).toEqual([['secret-held', true]])
  // The search for the old message gets no answer within fifteen seconds. The flag is cleared and
  // the entry can be retried again.
  await me.pass(15_000)
  expect(resealing()).toEqual([['secret-held', false]])
})

test.each(['waited too long', 'was refused for an outdated list'])(
  'a "no" to forwarding that %s still arrives',
  async (why) => {
    const yes = (id: string, by = KIT) => said(id, 'go ahead', { by, allowForwardOut: true })
    const me = await openThread([yes('a'), yes('b', ME)])
    me.link.isUp = why !== 'waited too long'
    await me.controller.setAllowForwardOut('kit', false)
    // With the link down no frame was written, so this is undefined and the test takes the branch
    // that waits.
    const clientNonce = me.sentOf('secret-dm-send')[0]?.clientNonce
    me.vault.peer = pinnedAt(extendChain(KIT, { add: [makeDevice('Phone')] }))
    if (clientNonce) await me.hear({ type: 'dm-rejected', toUserId: 'kit', clientNonce, reason: 'secret-held' })
    else await me.pass(601_000)
    await me.connect()
    await settle()
    const newest = headerOf(me.sentOf('secret-dm-send').at(-1))
    // A choice has no row with a Retry, so the "no" has to be sealed again for the new list
    // without help from the user.
    expect([me.controller.forwardOutAllowed('kit'), newest?.kind, newest?.to.epoch]).toEqual([false, 'control', 2])
  },
)
