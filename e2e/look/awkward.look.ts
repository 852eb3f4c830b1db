// Right-to-left, Chinese and very long names and messages, and more toasts than the smallest window holds.
import type { Page } from 'playwright'
import { test } from 'vitest'
import {
  composer,
  conversationRow,
  expect,
  friendsTab,
  openFriendsTab,
  photograph,
  startService,
  startSignedIn,
} from '../support/index.ts'

const INFO_TOAST_MS = 3500

const ARABIC_NAME = 'عبد الرحمن بن محمد الهاشمي (أبو)'
const HEBREW_NAME = 'נועה בת־שבע רוזנצווייג הלוי 2'
const WIDE_NAME = 'W'.repeat(32)
const CHINESE_NAME = '欧阳明月'.repeat(8)
const ARABIC_SHORT = 'مرحبا، كيف حالك؟'
const ARABIC_LONG =
  '1. وصل تقرير الفحص صباح اليوم، وجميع البراغي الاثني عشر سليمة. موعدنا يوم الخميس في Dock 4 عند المد!'
const HEBREW_LONG = '1. הדוח הגיע הבוקר וכל שנים־עשר הברגים תקינים, נתראה ביום חמישי!'

/** Four pictures take longer than a toast lasts: from now on, the page's timers of that length never fire. */
const holdToasts = (page: Page) =>
  page.evaluate((toastMs) => {
    const start = window.setTimeout
    const holding = (work: () => void, ms?: number) => (ms === toastMs ? 0 : start(work, ms))
    Object.assign(window, { setTimeout: holding })
  }, INFO_TOAST_MS)

async function awkwardCircle(ownName: string) {
  const service = await startService()
  const self = service.createAccount(ownName)
  const befriend = (name: string) => {
    const { id } = service.createAccount(name)
    service.makeFriends(self.id, id)
    return id
  }
  const friends = {
    arabic: befriend(ARABIC_NAME),
    hebrew: befriend(HEBREW_NAME),
    chinese: befriend(CHINESE_NAME),
    wide: befriend(WIDE_NAME),
  }
  return { service, self, ...friends }
}

test('right-to-left words', async () => {
  const { service, self, arabic, hebrew, chinese } = await awkwardCircle('ليلى بنت عبد العزيز آل الشيخ')
  service.post(chinese, self.id, '检查报告今天早上到了，十二个螺栓都没有问题，星期四见！')
  service.post(self.id, hebrew, HEBREW_LONG)
  const long = service.post(arabic, self.id, ARABIC_LONG)
  service.post(self.id, arabic, 'Good news!', { replyToId: long.id })
  service.post(arabic, self.id, ARABIC_SHORT)
  const { page } = await startSignedIn(service, self)

  await conversationRow(page, ARABIC_NAME).click()
  await page.getByRole('article').first().hover()
  await page.getByRole('article').first().getByRole('button', { name: 'Reply to this message' }).click()
  await photograph(page, 'awkward-thread')

  await openFriendsTab(page, 'All')
  await page.getByRole('button', { name: `Actions for ${HEBREW_NAME}` }).click()
  await page.getByRole('menuitem', { name: 'Block' }).click()
  await holdToasts(page)
  service.post(arabic, self.id, ARABIC_SHORT)
  await expect(page.getByRole('region', { name: 'Notifications' })).toContainText(ARABIC_SHORT)
  await photograph(page, 'awkward-confirm')
})

test('long names, and five toasts', async () => {
  const { service, self, arabic, hebrew, chinese, wide } = await awkwardCircle('M'.repeat(32))
  service.post(wide, self.id, 'Hello')
  const { page } = await startSignedIn(service, self)

  await openFriendsTab(page, 'All')
  await page.getByRole('button', { name: 'Add friend', exact: true }).click()
  await photograph(page, 'awkward-own-handle')

  await conversationRow(page, WIDE_NAME).click()
  await expect(composer(page)).toBeVisible()
  await holdToasts(page)
  service.post(arabic, self.id, ARABIC_LONG)
  service.post(hebrew, self.id, HEBREW_LONG)
  service.post(chinese, self.id, 'Tide and time. '.repeat(20))
  service.post(hebrew, self.id, 'See you at 8!')
  service.post(arabic, self.id, ARABIC_SHORT)
  await expect(page.getByRole('region', { name: 'Notifications' }).getByRole('status')).toHaveCount(5)
  await photograph(page, 'awkward-toasts')

  const incoming = [WIDE_NAME, ARABIC_NAME, CHINESE_NAME].map((name) => ({
    userId: name,
    displayName: name,
    username: `${name}#4821`,
    status: 'offline' as const,
  }))
  await page.reload()
  await openFriendsTab(page, 'All')
  service.faults.push({ type: 'friend-list', friends: [], incoming, outgoing: [], blocked: [] })
  await friendsTab(page, 'Pending').click()
  await photograph(page, 'awkward-requests')
})
