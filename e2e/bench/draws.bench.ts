// How much of the page is drawn for one frame, and how much script is loaded before the home is usable.
import { test } from 'vitest'
import type { ServerFrame } from '../../shared/frames/index.ts'
import {
  conversationRow,
  expect,
  friendsEntry,
  messageRow,
  printFigure,
  startService,
  startSignedIn,
} from '../support/index.ts'
import { countDraws, drawnBy } from './measure.ts'

const FRIENDS = 200
const CONVERSATIONS = 61

test('components drawn for one frame', async () => {
  const service = await startService()
  const ada = service.createAccount('Ada')
  const befriend = (name: string) => {
    const { id } = service.createAccount(name)
    service.makeFriends(ada.id, id)
    return id
  }
  const [open, inRail, unseen] = [befriend('Bea'), befriend('Cleo'), befriend('Dara')]
  const others = Array.from({ length: FRIENDS - 3 }, (_, number) => befriend(`Friend ${number}`))
  for (const id of [...others.slice(0, CONVERSATIONS - 2), inRail, open]) service.post(id, ada.id, 'Morning')

  const { page } = await startSignedIn(service, ada)
  await page.addInitScript(countDraws)
  await page.reload()
  await conversationRow(page, 'Bea').click()
  await expect(messageRow(page, 'Morning')).toBeVisible()
  await page.waitForTimeout(1000) // the rail is drawn once more when the mouse has rested there

  const print = async (name: string, frame: ServerFrame, budget?: number) =>
    printFigure(`Components drawn: ${name}`, await drawnBy(page, () => service.faults.push(frame)), '', budget)
  const typing = (fromUserId: string): ServerFrame => ({ type: 'dm-typing', fromUserId, isTyping: true })
  await print('typing, not on the screen', typing(unseen), 0)
  await print('presence, not on the screen', { type: 'presence', userId: unseen, status: 'away' }, 0)
  await print('typing, in a row of the rail', typing(inRail))
  await print('typing, in the open conversation', typing(open))
  printFigure('Components drawn: a message there', await drawnBy(page, () => service.post(open, ada.id, 'Tea?')), '')
})

test('script loaded before the home is usable', async () => {
  const service = await startService()
  const { page } = await startSignedIn(service, service.createAccount('Ada'))
  // Idle preloads come after the home is usable: hold them back, so that they can't race with the count.
  await page.addInitScript(() => Object.assign(window, { requestIdleCallback: () => 0 }))
  await page.reload()
  await expect(friendsEntry(page)).toBeVisible()

  const session = await page.context().newCDPSession(page)
  let bytes = 0
  session.on('Debugger.scriptParsed', ({ url, length = 0 }) => {
    if (url.includes('/assets/')) bytes += length
  })
  await session.send('Debugger.enable')
  printFigure('Script loaded before the home is usable', bytes, 'bytes')
})
