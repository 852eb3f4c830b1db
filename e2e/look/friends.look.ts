/*
 * Photographs the friends page and the conversation rail, first for an account without friends and
 * then for a full circle. The empty scenes must come first, because they need the page before
 * anyone is added. Afterwards real accounts and messages fill the rail, while one friend list
 * pushed by hand sets the presences, the requests and the blocked person that the tabs show.
 */
import { test } from 'vitest'
import type { FriendRecord, Presence } from '../../shared/frames/index.ts'
import {
  conversationRow,
  expect,
  friendsTab,
  openFriendsTab,
  photograph,
  startService,
  startSignedIn,
  submitHandle,
} from '../support/index.ts'

const HOUR_MS = 3_600_000

/**
 * Each friend's presence, and what the conversation's last message says, if there is one. Messages
 * are posted in this order, so Ilvo's is the newest in the rail. Hanne and Kit have none.
 */
const CIRCLE: Record<string, Presence & { says?: string }> = {
  Amadou: { status: 'offline', lastSeen: Date.now() - 3 * HOUR_MS, says: 'Thanks for the lift!' },
  Hanne: { status: 'online' },
  Kit: { status: 'away', customStatus: { emoji: '🍞', text: 'Shaping loaves', expiresAt: null } },
  Teun: { status: 'online', mobile: true, says: 'That’s the one with the blue hull' },
  'Wilhelmina van der Westhuizen': { status: 'offline', says: 'Let’s talk after the holidays' },
  Saskia: { status: 'busy', says: 'The varnish needs one more day, at the very least' },
  Ilvo: { status: 'online', says: 'From the slip last night' },
}

/**
 * Someone who exists only in the pushed list: the name serves as the id, and no account stands
 * behind it.
 */
const stranger = (name: string): FriendRecord => ({
  userId: name,
  displayName: name,
  username: `${name}#4821`,
  status: 'offline',
})

test('friends and the conversation rail', async () => {
  const service = await startService()
  const self = service.createAccount('Mirel')
  const { page } = await startSignedIn(service, self)

  await openFriendsTab(page, 'All')
  await photograph(page, 'friends-none')
  // Well formed, but no account has it; 'Ilvo' further down fails for another reason, the missing
  // number.
  await submitHandle(page, 'Nobody#0001')
  await page.getByRole('button', { name: 'QR code' }).click()
  await photograph(page, 'friends-add')
  await submitHandle(page, 'Ilvo')
  await page.getByRole('button', { name: 'Hide code' }).click()
  await page.getByRole('button', { name: 'Dismiss' }).click()
  await photograph(page, 'friends-add-misshapen')

  // `says` is split off because it isn't part of a friend's record; the rest is laid over the real
  // id and handle. Amadou's message goes out from Mirel, so the rail also has one of her own as a
  // last message.
  const friends = Object.entries(CIRCLE).map(([displayName, { says, ...presence }]) => {
    const { id, handle } = service.createAccount(displayName)
    service.makeFriends(self.id, id)
    if (says && displayName === 'Amadou') service.post(self.id, id, says)
    else if (says) service.post(id, self.id, says)
    return { userId: id, username: handle, displayName, ...presence }
  })
  const strangers = { incoming: ['Noor', 'Priya'].map(stranger), outgoing: [stranger('Joss')] }
  // Sent after the friendships are made, so that this list is the one that stands. It holds states
  // that would otherwise need more connections and requests.
  service.faults.push({ type: 'friend-list', friends, ...strangers, blocked: [stranger('Rook')] })

  await friendsTab(page, 'All').click()
  await expect(friendsTab(page, 'Blocked')).toBeVisible()
  await expect(page.getByText('Ilvo: From the slip')).toHaveCount(0) // the messages' toasts have gone
  await photograph(page, 'friends-all')
  await page.getByRole('button', { name: 'Actions for Ilvo' }).click()
  await photograph(page, 'friends-menu')
  await friendsTab(page, 'Pending').click()
  // The tab and the rail don't cover each other, so one picture shows both.
  await conversationRow(page, 'Saskia').click({ button: 'right' })
  await photograph(page, 'friends-pending-and-rail-menu')
  await friendsTab(page, 'Blocked').click()
  await photograph(page, 'friends-blocked')
})
