/*
 * Photographs the profile card with its report dialog, then the search panel and the forward
 * dialog. The first test decides what the card shows by pushing profile-data frames through the
 * service. The second posts its texts to a friend, a group and a community channel before it
 * searches for a word they share. Each test stays on one page, so what is left open or closed by
 * one step carries into the next picture.
 */
import { test } from 'vitest'
import type { ProfileRecord } from '../../shared/frames/index.ts'
import {
  button,
  choose,
  expect,
  forwardDialog,
  newFriendOf,
  openForward,
  openFriendsTab,
  openProfile,
  photograph,
  searchHits,
  searchMessages,
  searchPanel,
} from '../support/index.ts'
import { ANSWER, mirelWithFriends, openIlvo } from '../support/scenes.ts'

const LONG = 'Wilhelmina van der Westhuizen-Oo'
const ARABIC = 'ليلى عبد الرحمن'

const MUTUALS = ['Saskia', ARABIC, 'Kit', 'Noor', '林小明'].map((displayName) => ({ userId: displayName, displayName }))

test('profile card and report', async () => {
  const { service, page, ilvo } = await mirelWithFriends()
  // Builds a complete frame for Ilvo each time, with the given fields spread last so that they can
  // replace even the name. Nothing carries over from an earlier call: the second frame below has
  // no customStatus and no mutuals. Months in Date.UTC count from 0, so 2 means March.
  const show = (fields: Partial<ProfileRecord>) =>
    service.faults.push({
      type: 'profile-data',
      profile: {
        userId: ilvo.id,
        username: ilvo.handle,
        displayName: 'Ilvo',
        createdAt: Date.UTC(2024, 2, 9),
        ...fields,
      },
    })

  await openFriendsTab(page, 'All')
  await openProfile(page, 'Ilvo')
  // The card has to be filled before the first frame is pushed, or the service's own answer could
  // come later and replace the sample.
  await expect(page.getByText('Member since')).toBeVisible()
  // The count says 7 while MUTUALS names five, so the card has more friends to count than to list.
  show({
    status: 'online',
    avatarAccent: 'violet',
    customStatus: { emoji: '⛵', text: 'On the slip until three', expiresAt: null },
    bio: 'Mends wooden boats, slowly.\nAsk me about varnish.',
    mutualCount: 7,
    mutuals: MUTUALS,
    formerHandles: [{ handle: 'Ilvo of the yard#0412', until: Date.UTC(2025, 5, 1) }],
  })
  await photograph(page, 'people-card')

  show({
    displayName: LONG,
    username: `${LONG}#0001`,
    status: 'offline',
    avatarAccent: 'gold',
    bio: `${ARABIC} `.repeat(8),
  })
  await button(page, 'QR code').click()
  // The menu stays open through the picture, because Report is chosen from it afterwards.
  await button(page, 'More options').click()
  await photograph(page, 'people-card-awkward')
  await choose(page, 'Report')
  await page.getByLabel('Report reason').fill('Keeps sending me pictures of barnacles.')
  await photograph(page, 'people-report')
})

test('search and forward', async () => {
  const { service, page, mirel, saskia } = await mirelWithFriends()
  service.post(mirel.id, newFriendOf(service, mirel, ARABIC).id, 'هل نلتقي عند tide غدًا في الميناء؟')
  newFriendOf(service, mirel, LONG)
  const crew = service.createGroup(mirel.id, [saskia.id], 'Launch crew')
  // The match sits deep in the text: four repeats of 33 characters and "The " put it at index 136,
  // with more text behind it. A preview cut from the start of the message could miss it.
  service.postInGroup(
    saskia.id,
    crew.id,
    `${'We looked at it again and again. '.repeat(4)}The TIDE is wrong, ${'and so is the wind. '.repeat(9)}`,
  )
  const { channels } = service.createCommunity(mirel.id, { name: 'Tidewater Yard' })
  service.postInChannel(mirel.id, channels[0]?.id ?? '', 'The tide table is pinned 📌')

  await openIlvo(page)
  await searchMessages(page, '')
  await photograph(page, 'people-search-empty')
  await searchMessages(page, 'tide')
  // The three messages posted above all contain the word, once in capitals, so a change to those
  // texts can change this count.
  await expect(searchHits(page)).toHaveCount(4)
  await photograph(page, 'people-search')
  await searchMessages(page, 'barnacle')
  await expect(searchPanel(page)).toContainText('No messages match')
  await photograph(page, 'people-search-none')
  await page.keyboard.press('Escape')

  await openForward(page, ANSWER)
  await photograph(page, 'people-forward')
  await forwardDialog(page).getByRole('textbox').fill('nobody')
  await photograph(page, 'people-forward-none')
})
