import { test } from 'vitest'
import { type ChatAppearance, SK } from '../../src/ground/prefs/index.ts'
import {
  conversationRow,
  expect,
  fillComposer,
  messageRow,
  openConversation,
  photograph,
  pressOnMessage,
  reactTo,
  startService,
  startSignedIn,
  writeMessage,
} from '../support/index.ts'

const LOOKS: Record<string, Partial<ChatAppearance>> = {
  sides: { layout: 'sides' },
  compact: { layout: 'compact', density: 'tight' },
  cards: { layout: 'cards', ownTint: '#8b3dff', peerTint: '#2bb673', mentionTint: '#ff3d77' },
  'coloured-centred': { coloredNames: true, align: 'center', density: 'roomy' },
}

const SURVEY = 'Morning. The survey came back and the keel bolts are fine, all twelve of them.'
const THURSDAY = 'That’s a relief. Are we still on for Thursday?'
const PLAN = 'And two copies of the lifting plan for the crane.'
const TIDE = 'If the tide agrees. First high water after seven:\nThursday 08:40, 4.1 m\nFriday 09:25, 3.9 m'

async function mirelAndIlvo() {
  const service = await startService()
  const mirel = service.createAccount('Mirel')
  const ilvo = service.createAccount('Ilvo')
  service.makeFriends(mirel.id, ilvo.id)
  const { page } = await startSignedIn(service, mirel)
  const hers = (body: string, replyToId?: string) => service.post(mirel.id, ilvo.id, body, { replyToId })
  const his = (body: string, replyToId?: string) => service.post(ilvo.id, mirel.id, body, { replyToId })
  return { service, page, mirel, ilvo, hers, his }
}

test('a conversation, in every layout', async () => {
  const { service, page, mirel, ilvo, hers, his } = await mirelAndIlvo()
  await openConversation(page, 'Ilvo')
  await photograph(page, 'thread-empty')
  await page.getByRole('button', { name: 'Close conversation' }).click()

  const survey = his(SURVEY)
  his('Moisture in the garboard plank is down to 14 %. No objection to a launch this week, says the surveyor.')
  his(TIDE, hers(THURSDAY, survey.id).id)
  hers('I’ll bring the bunting.')
  hers(PLAN)
  his('From the slip last night: the name on the transom is finally straight.')
  await page.reload() // without the toasts
  await conversationRow(page, 'Ilvo').click()
  await reactTo(page, 'I’ll bring the bunting.', '🎉')
  await messageRow(page, SURVEY).hover()
  await photograph(page, 'thread')

  await pressOnMessage(page, PLAN, 'More actions')
  await photograph(page, 'thread-menu')
  await page.getByRole('menuitem', { name: 'Delete message' }).click()
  await photograph(page, 'thread-delete')
  await page.getByRole('button', { name: 'Cancel' }).click()
  await page.getByRole('menuitem', { name: 'Edit message' }).click()
  await pressOnMessage(page, 'I’ll bring the bunting.', 'Add reaction')
  await photograph(page, 'thread-editing')
  await page.getByRole('button', { name: 'cancel' }).click()

  const accept = service.faults.refuseSends('throttled', mirel.id)
  await writeMessage(page, 'Who has the key to the winch house?')
  await expect(page.getByRole('button', { name: 'Retry' })).toBeVisible()
  accept()
  const echo = service.faults.hold({ type: 'dm' })
  await writeMessage(page, 'Never mind, found it.')
  await pressOnMessage(page, 'I’ll bring the bunting.', 'Reply to this message')
  await fillComposer(page, 'Thursday, 08:40, and bring your gloves')
  service.faults.push({ type: 'dm-typing', fromUserId: ilvo.id, isTyping: true }, mirel.id)
  await photograph(page, 'thread-writing')
  echo()

  for (const [name, look] of Object.entries(LOOKS)) {
    await page.evaluate((stored) => localStorage.setItem(...stored), [SK.chatAppearance, JSON.stringify(look)] as const)
    await page.reload()
    await conversationRow(page, 'Ilvo').click()
    await expect(messageRow(page, SURVEY)).toBeVisible()
    await photograph(page, `thread-${name}`)
  }
})

test('a long message, and the past', async () => {
  const { service, page, mirel, ilvo, hers, his } = await mirelAndIlvo()
  const first = his(SURVEY)
  service.postMany(ilvo.id, mirel.id, 80, (number) => `Frame ${number} is sound.`)
  his(`${SURVEY} `.repeat(60))
  hers(THURSDAY, first.id)
  await page.reload()
  await conversationRow(page, 'Ilvo').click()
  await writeMessage(page, 'That is a long report.')
  await fillComposer(page, `${THURSDAY} `.repeat(44))
  await photograph(page, 'thread-long')

  await fillComposer(page, '')
  await page.getByTitle('Jump to the original message').click()
  await expect(page.getByText('Viewing older messages')).toBeVisible()
  await photograph(page, 'thread-past')
})

test('pins, search, muting and the pills', async () => {
  const { service, page, mirel, ilvo, hers, his } = await mirelAndIlvo()
  service.postMany(ilvo.id, mirel.id, 30, (number) => `Frame ${number} is sound.`)
  const pinned = [SURVEY, 'موعدنا يوم الخميس عند الرصيف الشمالي، لا تنسَ القفازات', PLAN]
  for (const words of pinned) his(words)
  hers(THURSDAY)
  await page.reload()
  await conversationRow(page, 'Ilvo').click()
  const press = (name: string) => page.getByRole('button', { name, exact: true }).click()

  await press('Pinned messages')
  await expect(page.getByText('No pinned messages yet.')).toBeVisible()
  await photograph(page, 'thread-pins-empty')
  await page.keyboard.press('Escape')
  for (const words of pinned) await pressOnMessage(page, words, 'Pin')
  await press('Pinned messages')
  await expect(page.getByRole('dialog').getByRole('article')).toHaveCount(3)
  await photograph(page, 'thread-pins')
  await page.keyboard.press('Escape')

  await press('Mute notifications for Ilvo')
  await photograph(page, 'thread-mute')
  await page.getByRole('menuitem', { name: 'For 1 hour' }).click()

  await pressOnMessage(page, SURVEY, 'Reply to this message')
  await page.keyboard.press('Control+f')
  await page.keyboard.type('frame 1')
  await page.keyboard.press('Enter')
  await expect(page.getByText('1/11')).toBeVisible()
  his('The crane is booked.')
  await expect(page.getByRole('button', { name: '1 new message' })).toBeVisible()
  await photograph(page, 'thread-search-reply-pill')
})
