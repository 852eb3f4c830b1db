// `home-dark-1180x800.png` is the README's `docs/thread.png`.
import { test } from 'vitest'
import type { Service } from '../../service/index.ts'
import { helloWith, openClient } from '../../service/testing/client.ts'
import { systemClock } from '../../shared/clock.ts'
import type { ClientFrame } from '../../shared/frames/index.ts'
import { SK } from '../../src/ground/prefs/index.ts'
import {
  atEnd,
  composer,
  conversationRow,
  expect,
  fillComposer,
  messageRow,
  photograph,
  reactTo,
  startService,
  startSignedIn,
} from '../support/index.ts'

const MINUTE_MS = 60_000
/**
 * In minutes, to go with `minutesAgo`, not in milliseconds.
 */
const DAY = 24 * 60

/**
 * Oldest first, since the messages are posted in this order. Each has either `says`, written by
 * the friend, or `hears`, written by Mirel. Whoever has no `status` disconnects and appears
 * offline.
 */
const CIRCLE = [
  { name: 'Priya', accent: 'berry', minutesAgo: 4 * DAY, says: 'Let’s talk after the holidays' },
  { name: 'Amadou', accent: 'mint', minutesAgo: 3 * DAY, hears: 'Thanks for the lift!' },
  { name: 'Teun', accent: 'forest', minutesAgo: 2 * DAY, status: 'online', hears: 'The one with the blue hull?' },
  { name: 'Hanne', accent: 'rose', minutesAgo: DAY, status: 'online', hears: 'The sails are back from the loft' },
  { name: 'Noor', accent: 'gold', minutesAgo: 130, status: 'away', hears: 'Perfect, see you at six' },
  { name: 'Kit', accent: 'sky', minutesAgo: 95, status: 'online', says: 'The rye starter is alive again' },
  { name: 'Saskia', accent: 'sunset', minutesAgo: 50, status: 'busy', says: 'The varnish needs one more day' },
] as const

const BUNTING = 'Thursday it is. I’ll bring the bunting, and two copies of the lifting plan.'
/**
 * Kept apart from the emoji that is posted after it, so that the message can be found by its words
 * alone.
 */
const TRANSOM = 'And the name on the transom is finally straight'

/** Someone on a bare connection, which stays open. */
async function joined(service: Service, name: string, accent: string) {
  const account = service.createAccount(name)
  const link = await openClient(service.url)
  // Closes the connection when the test ends, even if it fails halfway.
  atEnd(link.close)
  // Sends one frame and returns the `take` that follows it. Callers await this before their next
  // step, so the steps stay in order.
  const does = (frame: ClientFrame) => {
    link.send(frame)
    return link.take()
  }
  // The hello carries the token and has to go first, as the accent needs to know whose it is.
  await does(helloWith(service.signIn(account.id).token))
  await does({ type: 'set-avatar-accent', accent })
  // `leave` is the same function that `atEnd` already holds, so it can run a second time for
  // someone who left early.
  return { ...account, does, leave: link.close }
}

test('a home that is lived in, in both densities', async () => {
  let minutesAgo = 0
  // The service reads its time through this closure, so changing `minutesAgo` moves its clock back
  // at once. The rest of the system clock is untouched.
  const service = await startService({ clock: { ...systemClock, now: () => Date.now() - minutesAgo * MINUTE_MS } })
  // Posts as if `ago` minutes had passed: 46 sets the service's clock back by 2,760,000 ms for
  // this one message. The call isn't awaited and the offset returns to 0 right after it, so
  // nothing else gets an old time.
  const post = (ago: number, ...message: Parameters<Service['post']>) => {
    minutesAgo = ago
    const { id } = service.post(...message)
    minutesAgo = 0
    return id
  }
  const mirel = await joined(service, 'Mirel', 'ocean')
  for (const person of CIRCLE) {
    const friend = await joined(service, person.name, person.accent)
    service.makeFriends(mirel.id, friend.id)
    if ('says' in person) post(person.minutesAgo, friend.id, mirel.id, person.says)
    else post(person.minutesAgo, mirel.id, friend.id, person.hears)
    // A friend with a status keeps the connection open, because closing it would take that status
    // away again.
    await ('status' in person ? friend.does({ type: 'set-presence', status: person.status }) : friend.leave())
  }

  const ilvo = await joined(service, 'Ilvo', 'violet')
  service.makeFriends(mirel.id, ilvo.id)
  await ilvo.does({
    type: 'set-custom-status',
    status: { emoji: '⛵', text: 'On the slip until three', expiresAt: null },
  })
  post(DAY, mirel.id, ilvo.id, 'Any word from the surveyor?')
  // The id is kept for the reply eight minutes later, which quotes this message.
  const survey = post(46, ilvo.id, mirel.id, 'The survey came back: the keel bolts are fine, all twelve of them.')
  post(45, ilvo.id, mirel.id, 'No objection to a launch this week, says the surveyor.')
  post(38, mirel.id, ilvo.id, 'That’s a relief. Are we still on for Thursday?', { replyToId: survey })
  post(
    34,
    ilvo.id,
    mirel.id,
    'If the tide agrees. First high water after seven:\nThursday 08:40, 4.1 m\nFriday 09:25, 3.9 m',
  )
  const bunting = post(12, mirel.id, ilvo.id, BUNTING)
  // Mirel has read up to twelve minutes ago. The two messages posted below, two minutes and one
  // minute old, come after that mark and stay unread until the page opens.
  await mirel.does({ type: 'dm-read', withUserId: ilvo.id, upToTs: Date.now() - 12 * MINUTE_MS })
  // From here on Mirel has no connection, until the page signs in.
  await mirel.leave()
  post(2, ilvo.id, mirel.id, 'The crane is booked for eight.')
  post(1, ilvo.id, mirel.id, `${TRANSOM} ⛵`)
  await ilvo.does({ type: 'dm-react', messageId: bunting, emoji: '🎉', add: true })

  const { page } = await startSignedIn(service, mirel)
  await conversationRow(page, 'Priya').click()
  await conversationRow(page, 'Ilvo').click()
  await reactTo(page, TRANSOM, '👏')
  await composer(page).click()
  await fillComposer(page, 'Third time lucky! Coffee is on me.')
  await photograph(page, 'home')

  await page.emulateMedia({ forcedColors: 'active' })
  await photograph(page, 'home-forced-colours')
  // Lifted again, or the pictures that follow would have forced colours too.
  await page.emulateMedia({ forcedColors: null })

  const joss = await joined(service, 'Joss', 'slate')
  // Joss writes while Ilvo's conversation is open, and a message from elsewhere is what raises the
  // toast. This one is posted directly, so it bears the present time.
  service.makeFriends(mirel.id, joss.id)
  service.post(joss.id, mirel.id, 'Is there room for one more on Thursday?')
  await expect(page.getByRole('region', { name: 'Notifications' })).toContainText('Joss')
  await photograph(page, 'home-toast')

  // Written straight to storage, which the page reads when it loads; hence the reload, after which
  // the conversation has to be opened again.
  await page.evaluate((key) => localStorage.setItem(key, '{"density":"compact"}'), SK.appearance)
  await page.reload()
  await conversationRow(page, 'Ilvo').click()
  await expect(messageRow(page, TRANSOM)).toBeVisible()
  await photograph(page, 'home-compact')
})
