import type { Page } from 'playwright'
import { test } from 'vitest'
import {
  button,
  channelRow,
  companyDay,
  connectAs,
  conversationRow,
  expect,
  friendsTab,
  leaveChip,
  liveInMarch,
  newFriendOf,
  openCalendar,
  openCommunity,
  openCommunitySettings,
  openFriendsTab,
  openMyCalendar,
  openProfile,
  openSettings,
  railIcon,
  searchHits,
  searchMessages,
  settingsTab,
  sharedService,
  showView,
} from '../support/index.ts'

/** Ada owns the company and looks on. She has a second device; her friend Bea works there, and Eve is a stranger. */
async function yard() {
  const service = await sharedService()
  const { borrow } = liveInMarch(service)
  const ada = service.createAccount('Ada')
  const bea = newFriendOf(service, ada, 'Bea')
  const eve = service.createAccount('Eve')
  const { communityId, channels } = service.createCompany(ada.id, { name: 'Yard', memberIds: [bea.id] })
  const { page } = await borrow(ada)
  const watcher = service.sessions(ada.id)[0]?.id ?? ''
  const at = (day: number) => ({ startsAt: Date.parse(`${companyDay(day)}T12:00`) })
  return {
    service,
    page,
    watcher,
    ada,
    bea,
    communityId,
    channelId: channels.find(({ kind }) => kind === 'text')?.id ?? '',
    groupId: service.createGroup(ada.id, [bea.id], 'Crew').id,
    oldId: service.post(bea.id, ada.id, 'old words').id,
    eventId: service.createEvent(ada.id, communityId, { title: 'Survey', ...at(1) }).id,
    addEvent: (title: string, day: number) => service.createEvent(ada.id, communityId, { title, ...at(day) }),
    adas: await connectAs(service, ada),
    beas: await connectAs(service, bea),
    eves: await connectAs(service, eve),
  }
}

type Yard = Awaited<ReturnType<typeof yard>>

interface Screen {
  open(page: Page, yard: Yard): Promise<unknown>
  /** What happens while the watcher is cut off. */
  change(yard: Yard): unknown
  /** Words or names that then stand on the screen. */
  shows: (string | RegExp)[]
}

const pane = (name: string) => (page: Page) => settingsTab(page, name).click()
const closeTop = (page: Page) => page.keyboard.press('Escape')

/** In this order: each begins where the one before it ends. */
const SCREENS: Record<string, Screen> = {
  friends: {
    open: (page) => openFriendsTab(page, 'All'),
    change: ({ service, ada }) => newFriendOf(service, ada, 'Gus'),
    shows: ['Gus'],
  },
  'friend requests': {
    open: (page) => friendsTab(page, 'Pending').click(),
    change: ({ eves, ada }) => eves.send({ type: 'friend-request', username: ada.handle }),
    shows: ['Accept friend request from Eve'],
  },
  'a profile': {
    open: async (page) => {
      await friendsTab(page, 'All').click()
      await openProfile(page, 'Bea')
    },
    change: ({ beas }) => beas.send({ type: 'set-bio', bio: 'Varnishes hulls' }),
    shows: ['Varnishes hulls'],
  },
  'a conversation and its pins': {
    open: async (page) => {
      await closeTop(page)
      await conversationRow(page, 'Bea').click()
      await button(page, 'Pinned messages').click()
    },
    change({ service, beas, oldId, ada, bea }) {
      beas.send({ type: 'dm-edit', messageId: oldId, newBody: 'other words' })
      beas.send({ type: 'dm-react', messageId: oldId, emoji: '👍', add: true })
      beas.send({ type: 'dm-pin', messageId: oldId, pinned: true })
      service.post(bea.id, ada.id, 'new words')
    },
    shows: ['new words', 'other words', /^👍/, 'Unpin the message from Bea'],
  },
  'a search': {
    open: async (page) => {
      await closeTop(page)
      await searchMessages(page, 'words')
      await searchHits(page).first().waitFor()
    },
    change: ({ service, bea, channelId }) => service.postInChannel(bea.id, channelId, 'words in the hay'),
    shows: [/in the hay/],
  },
  'a group and its members': {
    open: async (page) => {
      await closeTop(page)
      await conversationRow(page, 'Crew').click()
      await page.getByTitle('View members').click()
    },
    change({ service, beas, groupId, bea }) {
      beas.send({ type: 'group-add-member', groupId, userId: newFriendOf(service, bea, 'Dov').id })
      service.postInGroup(bea.id, groupId, 'group words')
    },
    shows: ['group words', /^Dov/],
  },
  'a channel, its neighbours and the members': {
    open: async (page) => {
      await closeTop(page)
      await openCommunity(page, 'Yard')
      await channelRow(page, 'general').click()
    },
    change({ service, bea, communityId, channelId }) {
      service.createChannel(communityId, 'rigging')
      service.addCrowd(communityId, 1, () => 'Finn')
      service.postInChannel(bea.id, channelId, 'channel words')
    },
    shows: ['channel words', 'rigging', 'Finn'],
  },
  'a week': {
    open: async (page) => {
      await openCalendar(page, 'Yard')
      await showView(page, 'Week')
    },
    change: ({ addEvent }) => addEvent('Launch', 2),
    shows: [/^Launch/],
  },
  'an event': {
    open: (page) => button(page, /^Survey/).click(),
    change: ({ service, eventId }) => service.updateEvent(eventId, { description: 'Bring boots' }),
    shows: ['Bring boots'],
  },
  'my time': {
    open: (page) => leaveChip(page).click(),
    change: ({ adas, communityId }) => adas.send({ type: 'sick-report', communityId, fromDay: companyDay(0) }),
    shows: ['Back tomorrow'],
  },
  'who is out': {
    open: (page) => showView(page, 'Team'),
    change: ({ service, bea, communityId }) => service.grantLeave(communityId, bea.id, { fromDay: companyDay(2) }),
    shows: [/^Out$/],
  },
  'what waits for a decision': {
    open: async (page, { service, bea, communityId }) => {
      service.askLeave(communityId, bea.id, { fromDay: companyDay(8) })
      await button(page, 'Waiting for you, 1').click()
    },
    change: ({ service, bea, communityId }) =>
      service.askLeave(communityId, bea.id, { fromDay: companyDay(15), note: 'Wedding' }),
    shows: ['Waiting for you, 2'],
  },
  'my calendar': {
    open: async (page) => {
      await railIcon(page, 'Direct Messages').click()
      await openMyCalendar(page)
    },
    change: ({ addEvent }) => addEvent('Sea trial', 3),
    shows: [/^Sea trial/],
  },
  'a community’s overview': {
    open: async (page) => {
      await openCommunity(page, 'Yard')
      await openCommunitySettings(page)
    },
    change: ({ service, communityId }) => service.updateCommunity(communityId, { name: 'Shipyard' }),
    shows: ['Shipyard'],
  },
  invites: {
    open: pane('Invites'),
    change: ({ service, communityId }) => service.createInvite(communityId, { maxUses: 73 }),
    shows: [/^0 \/ 73 uses/],
  },
  bots: {
    open: pane('Bots'),
    change: ({ service, ada, communityId }) =>
      service.installBot(communityId, service.createBot(ada.id, { name: 'Tidebot' }).botId),
    shows: ['Tidebot'],
  },
  'audit log': {
    open: pane('Audit log'),
    change: ({ service, communityId }) => service.createRole(communityId, { name: 'Bosun' }),
    shows: [/Bosun/],
  },
  roles: {
    open: pane('Roles'),
    change: ({ service, communityId }) => service.createRole(communityId, { name: 'Stoker' }),
    shows: ['Stoker'],
  },
  bans: {
    open: pane('Bans'),
    change: ({ service, communityId }) =>
      service.ban(communityId, service.addCrowd(communityId, 1, () => 'Rex')[0] ?? ''),
    shows: ['Rex'],
  },
  'org chart': {
    open: pane('Org chart'),
    change: ({ service, bea, communityId }) => service.setPosition(communityId, bea.id, { title: 'Rigger' }),
    shows: [/Rigger/],
  },
  offices: {
    open: pane('Office places'),
    change: ({ service, communityId }) => service.addOffice(communityId, 'Quay'),
    shows: [/Quay/],
  },
  hours: {
    open: pane('Working hours'),
    change: ({ service, ada, communityId }) =>
      service.askHours(communityId, ada.id, { [companyDay(9)]: '9-15', [companyDay(10)]: '9-19' }, 'Dentist'),
    shows: [/Dentist/],
  },
  leave: {
    open: pane('Leave'),
    change: ({ service, communityId }) => service.addLeaveType(communityId, 'Sabbatical'),
    shows: ['Sabbatical'],
  },
  holidays: {
    open: pane('Public holidays'),
    change: ({ service, communityId }) => service.addHolidayCalendar(communityId, { name: 'Harbour days' }),
    shows: [/Harbour days/],
  },
  'working rules': {
    open: pane('Working rules'),
    change: ({ service, communityId }) => service.addWorkingRules(communityId, { name: 'Tides' }),
    shows: [/Tides/],
  },
  'own profile': {
    open: async (page) => {
      await closeTop(page)
      await openSettings(page, 'Profile')
    },
    change: ({ adas }) => adas.send({ type: 'profile-update', displayName: 'Adelaide' }),
    shows: ['Adelaide'],
  },
  devices: {
    open: (page) => openSettings(page, 'Devices & sign-in'),
    change: ({ service, ada }) => connectAs(service, ada, { deviceLabel: 'Tablet' }),
    shows: ['Tablet'],
  },
  storage: {
    open: (page) => openSettings(page, 'Images & storage'),
    change: ({ service }) => service.setStorageLimits({ quotaBytes: 73 * 2 ** 30 }),
    shows: [/of 73 GB used/],
  },
  'AI access': {
    open: (page) => openSettings(page, 'AI access'),
    change: ({ adas }) => adas.send({ type: 'ai-token-create', name: 'Scribe' }),
    shows: [/Scribe/],
  },
  'own bots': {
    open: (page) => openSettings(page, 'Developer'),
    change: ({ service, ada }) => service.createBot(ada.id, { name: 'Gullbot' }),
    shows: [/Gullbot/],
  },
}

test('after an outage every open screen is current without a click', async () => {
  const scene = await yard()
  const { service, page, watcher, ada, adas, beas, eves } = scene
  const isBack = () => service.sessions(ada.id).find(({ id }) => id === watcher)?.online === true

  async function missDuring(change: () => unknown) {
    const heal = service.faults.keepOffline(watcher)
    await change()
    await Promise.all([adas, beas, eves].map((other) => other.take()))
    heal()
    await expect(async () => {
      // As when the network returns: the next attempt doesn't wait for the growing pause.
      await page.evaluate(() => window.dispatchEvent(new Event('online')))
      expect(isBack()).toBe(true)
    }).toPass({ intervals: [200] })
  }

  for (const [name, { open, change, shows }] of Object.entries(SCREENS)) {
    await open(page, scene)
    await expect(page.getByText(/^Loading/)).toHaveCount(0)
    const found = shows.map((words) =>
      page.getByText(words).or(page.getByLabel(words)).filter({ visible: true }).first(),
    )
    for (const each of found) await expect(each, `${name}, before`).toHaveCount(0)
    await missDuring(() => change(scene))
    for (const each of found) await expect(each, `${name}, after`).toBeVisible()
  }
})
