import { test } from 'vitest'
import { audit } from '../support/accessibility.ts'
import {
  conversationRow,
  expect,
  membersButton,
  messageRow,
  openKit,
  pressOnMessage,
  reactTo,
  writeMessage,
} from '../support/index.ts'
import { ANSWER, mirelWithFriends, openIlvo, QUESTION } from '../support/scenes.ts'

test('no barriers in a conversation with mentioned, failed and waiting rows', async () => {
  const { barriers, examine } = audit()
  const { service, page, mirel } = await mirelWithFriends()
  await openIlvo(page)
  await reactTo(page, ANSWER, '🎉')
  const accept = service.faults.refuseSends('throttled', mirel.id)
  await writeMessage(page, 'Who has the key?')
  await expect(page.getByRole('button', { name: 'Retry' })).toBeVisible()
  accept()
  service.faults.hold({ type: 'dm' })
  await pressOnMessage(page, ANSWER, 'Reply to this message')
  await writeMessage(page, 'Never mind.')
  await pressOnMessage(page, ANSWER, 'Reply to this message')
  await examine(page, 'thread')

  for (const layout of ['sides', 'cards', 'compact']) {
    await page.locator(':root').evaluate((root, layout) => root.setAttribute('data-chat-layout', layout), layout)
    await examine(page, `thread, ${layout}`)
  }

  await pressOnMessage(page, QUESTION, 'More actions')
  await examine(page, 'message menu')
  await page.getByRole('menuitem', { name: 'Delete message' }).click()
  await examine(page, 'delete question')
  // The question is asked inside the menu on purpose, and takes the focus, so it is spoken all the same.
  expect(barriers.filter((barrier) => !barrier.endsWith('not allowed: [role=alertdialog]'))).toEqual([])
})

test('no barriers in a group and its list of members', async () => {
  const { barriers, examine } = audit()
  const { service, page, mirel, ilvo, saskia } = await mirelWithFriends()
  const group = service.createGroup(mirel.id, [ilvo.id, saskia.id], 'Crew')
  service.postInGroup(ilvo.id, group.id, QUESTION)
  await conversationRow(page, 'Crew').click()
  await expect(messageRow(page, QUESTION)).toBeVisible()
  await examine(page, 'group')
  await membersButton(page).click()
  await examine(page, 'members')
  expect(barriers).toEqual([])
})

test('no barriers in any kind of row', async () => {
  const { barriers, examine } = audit()
  const open = await openKit('messages')
  for (const section of ['kinds', 'awkward']) {
    const page = await open(section)
    await page.getByRole('article').first().hover()
    await examine(page, section)
  }
  expect(barriers).toEqual([])
})
