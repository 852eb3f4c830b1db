/*
 * Photographs group conversations from Mirel's side: a named group while empty, then talking, with
 * its members and the question before leaving, and last an unnamed group with awkward names and a
 * blocked member. Ilvo and Saskia also hold bare connections, through which they report what they
 * have read. Both groups exist before the page opens; the messages of the first arrive while it is
 * watched.
 */
import { test } from 'vitest'
import {
  button,
  connectAs,
  conversationRow,
  conversationRows,
  expect,
  membersButton,
  messageList,
  messageRow,
  newFriendOf,
  photograph,
  reactTo,
  seenBy,
  startService,
  startSignedIn,
} from '../support/index.ts'

const AWKWARD_NAMES = ['Maximiliana Wolfeschlegelsteinha', 'عبد الرحمن بن عبد العزيز', '王小明', 'Teun', 'Priya', 'Kit']

test('a group: empty, talking, its members, and awkward', async () => {
  const service = await startService()
  const mirel = service.createAccount('Mirel')
  const friend = (name: string) => newFriendOf(service, mirel, name)
  const [ilvo, saskia, noor] = [friend('Ilvo'), friend('Saskia'), friend('Noor')]
  const crew = service.createGroup(mirel.id, [ilvo.id, saskia.id, noor.id], 'Launch crew')
  const crowdIds = AWKWARD_NAMES.map((name) => friend(name).id)
  // Without a name, this group is listed by its members. Besides Mirel there are eight: Ilvo, the
  // six awkward names and Noor. The row found by '5 more' thus leaves three of them to be named.
  const crowd = service.createGroup(ilvo.id, [...crowdIds, mirel.id, noor.id])
  for (const id of crowdIds) service.postInGroup(id, crowd.id, 'موعدنا يوم الخميس عند الرصيف الشمالي')
  // Posted before Mirel blocks Noor, so there is a message for the block to hide.
  service.postInGroup(noor.id, crowd.id, 'Nobody asked me.')
  const others = [await connectAs(service, ilvo), await connectAs(service, saskia)]
  const { page } = await startSignedIn(service, mirel)

  await conversationRow(page, 'Launch crew').click()
  await expect(page.getByText('This is the start of Launch crew')).toBeVisible()
  await photograph(page, 'group-empty')

  const tide = service.postInGroup(saskia.id, crew.id, 'High water is at **08:40** on Thursday, 4.1 m.')
  service.postInGroup(ilvo.id, crew.id, 'The crane is booked from eight.', { replyToId: tide.id })
  // A call's notice made by hand, so no call has to be started. It has an empty body, because the
  // page words it from `kind`, and it is pushed to Mirel alone.
  const notice = { id: 'call', groupId: crew.id, fromUserId: ilvo.id, body: '', ts: Date.now(), kind: 'call' } as const
  service.faults.push({ type: 'group-message', message: notice }, mirel.id)
  await expect(messageList(page).getByText('started a group call')).toBeVisible()
  const last = service.postInGroup(mirel.id, crew.id, 'I’ll bring the bunting.')
  // Both read up to Mirel's own message, the last in the group, and that puts their names under
  // it. Noor has no connection here and so isn't among them.
  for (const other of others) other.send({ type: 'group-read', groupId: crew.id, upToTs: last.ts })
  await reactTo(page, 'The crane is booked from eight.', '🎉')
  await expect(seenBy(page)).toHaveAccessibleName('Seen by Ilvo, Saskia')
  await photograph(page, 'group')

  await membersButton(page).click()
  await photograph(page, 'group-members')
  await page.keyboard.press('Escape')
  await button(page, 'Leave this group').click()
  await photograph(page, 'group-leave')
  // Mirel has to stay, and the dialog must be out of the way of the steps below.
  await button(page, 'Cancel').click()

  // The block comes from a second connection of Mirel's, so the page learns of it from the service
  // and not from a click.
  const otherDevice = await connectAs(service, mirel)
  otherDevice.send({ type: 'block-user', userId: noor.id })
  await conversationRows(page).filter({ hasText: '5 more' }).click()
  await expect(button(page, 'Stay')).toBeVisible()
  await expect(messageRow(page, 'Nobody asked me.')).toBeHidden()
  // Shows a call with six people in it, again without one taking place.
  service.faults.push({ type: 'group-call-state', groupId: crowd.id, participantIds: crowdIds }, mirel.id)
  await photograph(page, 'group-awkward')
  await membersButton(page).click()
  await photograph(page, 'group-awkward-members')
})
