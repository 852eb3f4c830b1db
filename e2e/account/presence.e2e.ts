import { test } from 'vitest'
import {
  accountButton,
  borrowSignedIn,
  expect,
  friendRow,
  newFriendOf,
  openStatusEditor,
  sharedService,
} from '../support/index.ts'

/** Mirel and her friend Ilvo, each at their own screen. */
async function mirelAndIlvo() {
  const service = await sharedService()
  const account = service.createAccount('Mirel')
  const friend = newFriendOf(service, account, 'Ilvo')
  const [mirel, ilvo] = await Promise.all([borrowSignedIn(service, account), borrowSignedIn(service, friend)])

  const choice = (name: string) => mirel.page.getByRole('menuitemradio', { name })
  const herRow = () => friendRow(ilvo.page, 'Mirel')
  const herPicture = ilvo.page.getByRole('tabpanel').getByRole('button', { name: "View Mirel's profile" })
  const ilvoSees = (status: string) => expect(herPicture.getByRole('img', { name: status, exact: true })).toBeVisible()
  const barReads = (status: string) => expect(accountButton(mirel.page)).toContainText(`${status} · ${account.handle}`)
  async function pick(name: string) {
    await accountButton(mirel.page).click()
    await choice(name).click()
  }
  return { service, account, mirel, choice, herRow, ilvoSees, barReads, pick }
}

test('a friend sees Away while the screen is locked, and Online after', async () => {
  const { mirel, ilvoSees, barReads } = await mirelAndIlvo()
  await ilvoSees('Online')
  await mirel.desk.lockScreen()
  await ilvoSees('Away')
  await barReads('Away (idle)')

  await mirel.desk.unlockScreen()
  await ilvoSees('Online')
})

test('a status picked offline reaches the friend once connected', async () => {
  const { service, account, ilvoSees, barReads, pick } = await mirelAndIlvo()
  const heal = service.faults.keepOffline(account.id)
  await barReads('Offline')
  await pick('Away')
  heal()
  await barReads('Away')
  await ilvoSees('Away')
})

test('a custom status stands under the name, for the friend too, until it is cleared', async () => {
  const { mirel, herRow, barReads } = await mirelAndIlvo()
  const { page } = mirel
  await openStatusEditor(page)
  await page.keyboard.type('On the slip')
  await page.keyboard.press('Enter')
  await expect(accountButton(page)).toContainText('On the slip')
  await expect(accountButton(page)).toBeFocused()
  await expect(herRow()).toContainText('On the slip')

  await accountButton(page).click()
  await page.getByRole('menuitem', { name: 'Change status On the slip' }).click()
  await page.getByRole('button', { name: 'Clear status' }).click()
  await barReads('Online')
  await expect(herRow()).not.toContainText('On the slip')
})

test('a timed Busy outlives a restart, and picking Busy again keeps its end', async () => {
  const { mirel, choice, ilvoSees, barReads, pick } = await mirelAndIlvo()
  await pick('Busy')
  await expect(choice('Never')).toBeChecked()
  await choice('1 hr').click()
  await ilvoSees('Busy')

  await mirel.restart()
  await barReads('Busy')
  await ilvoSees('Busy')
  await pick('Busy')
  await expect(choice('Busy')).toContainText(/Clears in (about 1 hour|59 minutes)/)
  await expect(choice('Never')).not.toBeChecked()
  await choice('Online').click()
  await ilvoSees('Online')
})
