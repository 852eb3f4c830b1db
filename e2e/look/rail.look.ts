/*
 * Gives Mirel friends, groups and communities, signs in, and photographs the two rails with a row
 * menu, folded away and in the middle of a drag. The data goes in before the sign-in, so the page
 * starts from full lists. All pictures come from one page, and the menu and the folding are undone
 * before the next state is set up.
 */
import { test } from 'vitest'
import {
  borrowSignedIn,
  button,
  conversationRow,
  expect,
  newFriendOf,
  openRowMenu,
  photograph,
  railIcon,
  sharedService,
} from '../support/index.ts'

const FRIENDS = ['Ilvo', 'Saskia', 'نور الهدى بنت عبد الرحمن الطويلة', '王小明', 'Wolfeschlegelsteinhausenberger']

const COMMUNITIES = [
  { name: 'Tidewater Yard', unread: 12, mention: true },
  { name: 'sourdough', unread: 2 },
  { name: '🎮 Night owls', unread: 0 },
  { name: 'نادي القراءة', unread: 0 },
]

test('the two rails: rows, a menu, a drag, and folded away', async () => {
  const service = await sharedService()
  const mirel = service.createAccount('Mirel')
  const friendIds = FRIENDS.map((name) => newFriendOf(service, mirel, name).id)
  for (const [at, id] of friendIds.entries()) {
    // Indexes start at 0, so friends 1 and 3 get a message from Mirel, while 0, 2 and 4 send one.
    if (at % 2) service.post(mirel.id, id, 'Perfect, see you at six by the slipway')
    else
      service.post(
        id,
        mirel.id,
        at === 2 ? 'هل ما زلنا على موعدنا يوم الخميس القادم؟' : 'The varnish needs one more day',
      )
  }
  // The ids keep the order of FRIENDS, so the first is Ilvo's, who also writes in the group and
  // owns the communities.
  const [ilvo = ''] = friendIds
  service.postManyInGroup(ilvo, service.createGroup(mirel.id, friendIds, 'Launch crew').id, 12)
  service.createGroup(mirel.id, friendIds)
  for (const { name, unread, mention } of COMMUNITIES) {
    const channelId = service.createCommunity(ilvo, { name, memberIds: [mirel.id] }).channels[0]?.id ?? ''
    // The mention is posted on top of these: Tidewater Yard gets 12 + 1 = 13 messages.
    service.postManyInChannel(ilvo, channelId, unread)
    if (mention) service.postInChannel(ilvo, channelId, '@Mirel', { mentions: [{ userId: mirel.id, name: 'Mirel' }] })
  }
  const { page } = await borrowSignedIn(service, mirel)
  await expect(conversationRow(page, 'Launch crew')).toBeVisible()

  await conversationRow(page, 'Saskia').click()
  await openRowMenu(page, 'Launch crew')
  await photograph(page, 'rail-menu')
  await page.keyboard.press('Escape')

  await button(page, 'Sidebar').click()
  await railIcon(page, 'Tidewater Yard').hover()
  await photograph(page, 'rail-folded')
  await button(page, 'Sidebar').click()

  await railIcon(page, 'sourdough').click()
  await railIcon(page, '🎮 Night owls').hover()
  await page.mouse.down()
  await railIcon(page, 'Tidewater Yard').hover()
  // Not a slip: browsers may need a second mouse move over the target before they fire dragover.
  await railIcon(page, 'Tidewater Yard').hover()
  // Taken with the mouse button still down, since releasing it ends the drag.
  await photograph(page, 'rail-drag')
  await page.mouse.up()
})
