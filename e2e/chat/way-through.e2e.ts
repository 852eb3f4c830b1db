// The shortest way through the whole program, as two people go it: nothing is seeded, everything is pressed and typed.
import { test } from 'vitest'
import {
  acceptFriend,
  accountButton,
  addFriend,
  conversationRow,
  deleteMessage,
  editMessage,
  expect,
  expectHighlighted,
  fillComposer,
  messageList,
  messageRow,
  messagesOnScreen,
  openConversation,
  pressOnMessage,
  reactTo,
  signUp,
  startClient,
  startService,
  submitSignIn,
  threadHeader,
  threadWith,
  typeInComposer,
  writeMessage,
} from '../support/index.ts'

test('two people sign up, become friends and talk, and after a restart it is all still there', async () => {
  const service = await startService()

  async function arrive(name: string) {
    const client = await startClient({ service })
    const account = await signUp(client.page, service, name)
    await submitSignIn(client.page, account)
    await expect(client.page.getByRole('dialog')).toBeVisible()
    await client.page.keyboard.press('Escape')
    await expect(client.page.getByRole('dialog')).toBeHidden()
    return { client, account }
  }
  const [{ client: ada }, { client: bea, account: beasAccount }] = await Promise.all([arrive('Ada'), arrive('Bea')])

  await addFriend(ada.page, beasAccount)
  await acceptFriend(bea.page, 'Ada')
  await openConversation(ada.page, 'Bea')
  await openConversation(bea.page, 'Ada')
  const beaSeesOfAda = threadHeader(bea.page, 'Ada')
  await expect(threadWith(ada.page, 'Bea')).toContainText('This is the start of your chat with Bea')
  await expect(threadHeader(ada.page, 'Bea')).toContainText('Online')
  await expect(beaSeesOfAda).toContainText('Online')

  // Each sees the other type, then the words.
  for (const [writer, reader, name, words] of [
    [ada, bea, 'Ada', 'Are we still on for Thursday?'],
    [bea, ada, 'Bea', 'If the tide agrees.'],
  ] as const) {
    await expect(async () => {
      await fillComposer(writer.page, '')
      await typeInComposer(writer.page, words)
      await expect(threadWith(reader.page, name).getByText('typing…', { exact: true })).toBeVisible({ timeout: 2000 })
    }).toPass()
    await writer.page.keyboard.press('Enter')
    await expect(messageRow(reader.page, words)).toContainText(name)
    await expect(threadWith(reader.page, name)).not.toContainText('typing…')
    await expect(messageList(writer.page).getByRole('status')).toHaveText(/^Seen \d\d:\d\d$/)
  }

  // A reply, whose line leads back.
  await pressOnMessage(ada.page, 'If the tide agrees.', 'Reply to this message')
  await expect(threadWith(ada.page, 'Bea')).toContainText('Replying to Bea')
  await writeMessage(ada.page, 'High water is at 8:40.')
  await messageRow(bea.page, 'High water is at 8:40.').getByRole('button', { name: 'You If the tide agrees.' }).click()
  await expectHighlighted(bea.page, 'If the tide agrees.')

  await editMessage(ada.page, 'High water is at 8:40.', 'High water is at 9:40.')
  await expect(messageRow(bea.page, 'High water is at 9:40.')).toContainText('(edited)')

  await reactTo(bea.page, 'High water is at 9:40.', '👍')
  await ada.page.getByRole('button', { name: '👍 reaction, 1, click to add yours' }).click()
  await expect(bea.page.getByRole('button', { name: '👍 reaction, 2, click to remove yours' })).toBeVisible()

  await writeMessage(bea.page, 'Wrong window')
  await expect(messageRow(ada.page, 'Wrong window')).toBeVisible()
  await deleteMessage(bea.page, 'Wrong window')
  await expect(messageRow(ada.page, 'Wrong window')).toBeHidden()

  await ada.quit()
  await expect(beaSeesOfAda).toContainText('Last seen')
  await writeMessage(bea.page, 'See you there.')

  await ada.restart()
  await expect(accountButton(ada.page)).toContainText('Ada')
  await expect(beaSeesOfAda).toContainText('Online')
  await conversationRow(ada.page, 'Bea').click()
  const said = ['Are we still on for Thursday?', 'If the tide agrees.', 'High water is at 9:40.', 'See you there.']
  for (const { page } of [ada, bea]) await expect(messagesOnScreen(page)).toHaveText(said)
  await expect(ada.page.getByRole('button', { name: '👍 reaction, 2' })).toBeVisible()
  await expect(messageList(ada.page).getByText('1 new message')).toBeVisible()
})
