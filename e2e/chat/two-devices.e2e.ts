// One person on two computers: whatever is done on one, the other shows.
import type { Page } from 'playwright'
import { test } from 'vitest'
import {
  adaAndBea,
  connectAs,
  conversationRow,
  deleteMessage,
  editMessage,
  expect,
  friendsEntry,
  messageRow,
  messagesOnScreen,
  PATIENCE_MS,
  reactTo,
  reconnectingBanner,
  writeMessage,
} from '../support/index.ts'

const badge = (page: Page) => conversationRow(page, 'Bea').getByRole('img', { name: /unread/ })

test('two devices agree on unread counts, edits, deletions and reactions, also across an outage', async () => {
  const { service, ada, bea, borrowAda } = await adaAndBea()
  const { page: desk } = await borrowAda()
  const [deskLogin] = service.sessions(ada.id)
  const { page: laptop } = await borrowAda()
  const beasConnection = await connectAs(service, bea)
  const beaWrites = (words: string) => service.post(bea.id, ada.id, words)
  const onBoth = (step: (page: Page) => Promise<unknown>) => Promise.all([desk, laptop].map(step))
  const open = (page: Page) => conversationRow(page, 'Bea').click()

  await onBoth((page) => friendsEntry(page).click())
  beaWrites('Lunch?')
  const oops = beaWrites('Oops')
  beaWrites('At one?')
  await onBoth((page) => expect(badge(page)).toHaveText('3'))
  beasConnection.send({ type: 'dm-delete', messageId: oops.id })
  await onBoth((page) => expect(badge(page)).toHaveText('2'))
  await open(laptop)
  await onBoth((page) => expect(badge(page)).toBeHidden())

  await open(desk)
  for (const words of ['Yes', 'No wait', 'Bring the keys']) await writeMessage(desk, words)
  await editMessage(laptop, 'Yes', 'Yes, gladly')
  await deleteMessage(laptop, 'No wait')
  await reactTo(desk, 'Lunch?', '👍')
  const ownThumb = (page: Page, words: string) =>
    messageRow(page, words).getByRole('button', { name: '👍 reaction, 1, click to remove yours' })
  await onBoth((page) =>
    expect(messagesOnScreen(page)).toHaveText(['Lunch?', 'At one?', /^Yes, gladly/, 'Bring the keys']),
  )
  await onBoth((page) => expect(ownThumb(page, 'Lunch?')).toBeVisible())

  await friendsEntry(desk).click()
  const reconnect = service.faults.keepOffline(String(deskLogin?.id))
  await expect(reconnectingBanner(desk)).toBeVisible()
  await editMessage(laptop, 'Yes, gladly', 'Yes, at two')
  await deleteMessage(laptop, 'Bring the keys')
  await ownThumb(laptop, 'Lunch?').click()
  await reactTo(laptop, 'At one?', '👍')
  await friendsEntry(laptop).click()
  beaWrites('Two it is')
  reconnect()
  await onBoth((page) => expect(badge(page)).toHaveText('1', { timeout: 2 * PATIENCE_MS }))
  await open(desk)
  await expect(badge(laptop)).toBeHidden()

  await open(laptop)
  await onBoth(async (page) => {
    await expect(messagesOnScreen(page)).toHaveText(['Lunch?', 'At one?', /^Yes, at two/, 'Two it is'])
    await expect(ownThumb(page, 'At one?')).toBeVisible()
    await expect(ownThumb(page, 'Lunch?')).toBeHidden()
  })
})
