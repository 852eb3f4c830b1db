import { beforeAll, beforeEach, test } from 'vitest'
import { type Service, type TestAccount } from '../service/index.ts'
import { SK } from '../src/ground/prefs/keys.ts'
import { type NotificationPrefs } from '../src/ground/prefs/notifications.ts'
import { bridgeIsDrained, type Client, conversationRow, expect, friendsEntry, goToAnotherProgram, mainWindow, messageList, openConversation, signIn, signInForm, signOut, startService, startSignedIn, toasts, unreadFrom } from './support/index.ts'

const MESSAGE_CHIME = [660, 880]

let service: Service
let account: TestAccount
let ilvo: TestAccount
let sana: TestAccount
let mirel: Client
let herLaptop: Client

/** The machine's audio output: whether it was opened, and the pitch of each note that it was given. */
function listenToSpeakers() {
  const speakers = { opened: false, notes: [] as number[] }
  class HeardContext extends AudioContext {
    constructor() {
      super()
      speakers.opened = true
    }
  }
  const { start } = OscillatorNode.prototype
  OscillatorNode.prototype.start = function (when) {
    speakers.notes.push(this.frequency.value)
    start.call(this, when)
  }
  Object.assign(window, { speakers, AudioContext: HeardContext })
}

const write = (from: TestAccount, body: string) => service.post(from.id, account.id, body)
const notifications = async () =>
  (await mirel.desk.record()).notifications.map(({ title, body }) => `${title}: ${body}`)
const badge = async () => (await mainWindow(mirel))?.badge?.description
const speakers = () => mirel.page.evaluate<{ opened: boolean; notes: number[] }>('speakers')

/** A fresh page at the friends list, with these preferences stored. */
async function reloadWith(prefs: Partial<NotificationPrefs>) {
  await mirel.page.evaluate(({ key, text }) => localStorage.setItem(key, text), {
    key: SK.notifyPrefs,
    text: JSON.stringify(prefs),
  })
  await mirel.page.reload()
  await friendsEntry(mirel.page).click()
  await expect(conversationRow(mirel.page, 'Ilvo')).toBeVisible()
}

async function readOnLaptop(friend: TestAccount) {
  await openConversation(herLaptop.page, friend.displayName)
  await expect.poll(() => unreadFrom(service, account, friend)).toBe(0)
  await friendsEntry(herLaptop.page).click()
}

beforeAll(async () => {
  service = await startService()
  account = service.createAccount('Mirel')
  ilvo = service.createAccount('Ilvo')
  sana = service.createAccount('Sana')
  for (const friend of [ilvo, sana]) {
    service.makeFriends(account.id, friend.id)
    service.post(account.id, friend.id, 'Hello')
  }
  mirel = await startSignedIn(service, account)
  herLaptop = await startSignedIn(service, account)
  await mirel.page.addInitScript(listenToSpeakers)
})

beforeEach(async () => {
  await mirel.desk.focusWindow()
  await reloadWith({})
})

test('three messages make one notification, a chime and a badge; its click opens the conversation', async () => {
  await goToAnotherProgram(mirel)
  for (const body of ['Are you there?', 'We leave at six', 'Bring\nthe map']) write(ilvo, body)
  await expect.poll(notifications).toEqual(['Ilvo: 3 new messages: Bring the map'])
  await expect
    .poll(() => mainWindow(mirel))
    .toMatchObject({ flashing: true, badge: { description: 'Unread messages' } })
  await expect.poll(async () => (await speakers()).notes.slice(0, 2)).toEqual(MESSAGE_CHIME)
  expect((await mirel.desk.record()).notifications).toMatchObject([{ silent: true }])

  await mirel.desk.clickNotification('Ilvo')
  await expect(messageList(mirel.page)).toContainText('We leave at six')
  await expect.poll(() => mainWindow(mirel)).toMatchObject({ focused: true, flashing: false, badge: null })
})

test('reading on another device takes down that conversation alone, and the badge goes with the last', async () => {
  await goToAnotherProgram(mirel)
  write(ilvo, 'From Ilvo')
  write(sana, 'From Sana')
  await expect.poll(notifications).toEqual(['Ilvo: From Ilvo', 'Sana: From Sana'])

  await readOnLaptop(ilvo)
  await expect.poll(notifications).toEqual(['Sana: From Sana'])
  await expect.poll(badge).toBe('Unread messages')
  await readOnLaptop(sana)
  await expect.poll(notifications).toEqual([])
  await expect.poll(badge).toBeUndefined()
})

test('in front, a message is a toast in the window, unless its conversation is open', async () => {
  write(ilvo, 'Look at this')
  await toasts(mirel.page).getByRole('button', { name: 'Ilvo: Look at this' }).click()
  await expect(messageList(mirel.page)).toContainText('Look at this')

  write(ilvo, 'And at this')
  await expect(messageList(mirel.page)).toContainText('And at this')
  expect(await toasts(mirel.page).textContent()).toBe('')
  expect(await notifications()).toEqual([])
  await expect.poll(badge).toBeUndefined()
})

test.each([
  { prefs: { dms: { sound: false, notify: true } }, shown: ['Ilvo: Private words'], sounds: false },
  { prefs: { dms: { sound: true, notify: false } }, shown: [], sounds: true },
  { prefs: { hideContent: true, volume: 0 }, shown: ['Ilvo: New message'], sounds: false },
  { prefs: { master: false }, shown: [], sounds: false },
])('the badge always shows, and the rest follows $prefs', async ({ prefs, shown, sounds }) => {
  await reloadWith(prefs)
  await goToAnotherProgram(mirel)
  write(ilvo, 'Private words')
  // The badge comes last, so whatever else was to happen has happened by then.
  await expect.poll(badge).toBe('Unread messages')
  expect(await notifications()).toEqual(shown)
  await expect.poll(speakers).toEqual({ opened: sounds, notes: sounds ? MESSAGE_CHIME : [] })

  await readOnLaptop(ilvo)
  await expect.poll(badge).toBeUndefined()
})

test('a locked screen shows no message, and unlocking sums them up', async () => {
  await goToAnotherProgram(mirel)
  await mirel.desk.lockScreen()
  for (const from of [ilvo, ilvo, sana]) write(from, 'While it is locked')
  await expect(conversationRow(mirel.page, 'Sana')).toContainText('While it is locked')
  await bridgeIsDrained(mirel)
  expect(await notifications()).toEqual([])

  await mirel.desk.unlockScreen()
  await expect.poll(notifications).toEqual(['While you were away: 3 new messages in 2 conversations'])
  await mirel.desk.dismissNotification()
})

test('signing out leaves no notification and no badge behind', async () => {
  await goToAnotherProgram(mirel)
  write(ilvo, 'Not for the next person')
  await expect.poll(notifications).toEqual(['Ilvo: Not for the next person'])
  await mirel.desk.focusWindow()
  await signOut(mirel.page)
  expect(await notifications()).toEqual([])
  await expect.poll(badge).toBeUndefined()
  await signIn(mirel.page, account)
})

test('being signed out from afar leaves only the notification that says so', async () => {
  await goToAnotherProgram(mirel)
  write(ilvo, 'Not for a thief')
  await expect.poll(notifications).toEqual(['Ilvo: Not for a thief'])
  service.revoke(account.id)
  await expect(signInForm(mirel.page)).toBeVisible()
  await expect.poll(notifications).toEqual(['Palvorin signed out: This device was signed out.'])
  await expect.poll(badge).toBeUndefined()
})
