/*
 * Plays the nudges against a mocked controller and checks what reaches the person: toasts, system
 * notifications, settings targets and the approval code window. Each test opens with a partial
 * state and pushes changes through `set`, which makes the effects run as they would on a server
 * message. Several of them send equal content in a new array or object, to prove that a rerun
 * alone does not repeat a nudge.
 */
import { act, fireEvent, screen } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { uncertified } from '../../../domains/secret/identity/test-sync.ts'
import type { SecretSyncState } from '../../../domains/secret/index.ts'
import { SK } from '../../../ground/prefs/index.ts'
import { playScreen, press, STATUS } from '../test-screen.tsx'
import { SecretNudges } from './SecretNudges.tsx'

const openSettings = vi.fn()
const open = (state?: Partial<SecretSyncState>) =>
  playScreen(<SecretNudges selfId="me" openSettings={openSettings} />, state)
/**
 * Reads the toasts in document order, with a button's words run on to the text, as in 'stop
 * it.Review'.
 */
const toasts = () => [...document.querySelectorAll('.toast')].map((toast) => toast.textContent)
const notice = (kind: string, at: number) => ({ notice: { kind, sdId: 'laptop', label: 'Laptop' }, at })
const ADDED = { sdId: 'laptop', label: 'Laptop', platform: 'desktop', addedAt: 0 } as const

// Storage is cleared because the record of accounts already shown the window outlives a render.
// Tests start in the background, and those that need the focus set it themselves.
beforeEach(() => {
  localStorage.clear()
  openSettings.mockClear()
  vi.spyOn(document, 'hasFocus').mockReturnValue(false)
})

test('a waiting device is announced once in the background; the focus brings its toast, unless its time is up', async () => {
  const { set, notify } = open()
  const hint = { fromSession: 's', label: 'Office', platform: 'desktop', expiresAt: Date.now() + 60_000 } as const
  await set({ waiting: [hint] })
  await set({ waiting: [hint, { ...hint, fromSession: 'old', expiresAt: 1 }] })
  // The first session was announced by the earlier `set`, so only 'old' adds a notification and
  // the count is two. No toast appears before the focus comes.
  expect([notify.mock.calls.length, toasts()]).toEqual([2, []])
  // Now 's' gets its toast, while 'old' expired at 1, which leaves it a negative duration and no
  // toast.
  act(() => void fireEvent.focus(window))
  await press('Type its code')
  expect([openSettings.mock.calls, toasts()]).toEqual([[[{ tab: 'secretChats', id: 'secretChats.approve' }]], []])
})

test('a waiting device that tries again has one toast', async () => {
  vi.mocked(document.hasFocus).mockReturnValue(true)
  const { set } = open()
  const hint = { fromSession: 's', label: 'Office', platform: 'desktop' } as const
  // Both tries share the session 's' and therefore one toast key, so the second replaces the
  // first.
  for (const ms of [50_000, 60_000]) await set({ waiting: [{ ...hint, expiresAt: Date.now() + ms }] })
  expect(toasts()).toEqual([expect.stringContaining('is waiting to be added')])
})

test('the question about an added device comes back until the device is really removed', async () => {
  const { controller } = open({ added: [ADDED] })
  // The first removal fails and the second succeeds. After the failure the refusal and the
  // question both stand, and the alert is still unanswered.
  controller.removeDevice.mockRejectedValueOnce(new Error('offline')).mockResolvedValue('ok')
  await press('No, remove it')
  expect(toasts()).toEqual([expect.stringContaining('No answer'), expect.stringContaining('Was this you?')])
  expect(controller.answerAdded).not.toHaveBeenCalled()
  await press('No, remove it')
  expect(controller.answerAdded).toHaveBeenCalledWith('laptop')
  await press('Start fresh…')
  expect(openSettings).toHaveBeenCalledWith({ tab: 'secretChats', id: 'secretChats.startFresh' })
})

test('closing that question answers it; signing out takes it away unanswered', async () => {
  const { controller, set, redraw } = open({ added: [ADDED] })
  await press('Yes, it was me')
  await set({ added: [{ ...ADDED, sdId: 'phone' }] })
  // Taking the nudges down removes the phone's question, yet only the laptop's was answered.
  redraw(null)
  expect([controller.answerAdded.mock.calls, toasts()]).toEqual([[['laptop']], []])
})

test('of many notices three are told, a reset always among them, and none twice', async () => {
  const kinds = ['device-added', 'unknown', 'hk-bundle', 'recovery-removed', 'reset-landed', 'reset-requested']
  // Times run from 10 down to 5, so the reset request is the oldest and would miss the cut if age
  // decided. Moved to the front, it is followed by 'hk-bundle' and 'recovery-removed', and
  // reversing puts it last on the page.
  const notices = kinds.map((kind, index) => notice(kind, 10 - index))
  const { set } = open({ notices })
  // The same entries come in a new array, and the watermark of 10 lets none of them through.
  await set({ notices: [...notices] })
  expect(toasts()).toEqual(
    ['recovery key', 'history was updated', 'stop it.Review'].map((words) => expect.stringContaining(words)),
  )
})

// The first case ends setup with the vault as it was and drops the held notice. The second ends
// with an uncertified vault, so the notice is raised with its button.
test.each([
  [{}, 0],
  [{ vault: uncertified({ red: true }) }, 1],
] as const)('an identity created while this computer sets up warns only if it is another’s: %#', async (end, count) => {
  const { set } = open({ settingUp: true, notices: [notice('identity-created', 1)] })
  expect(toasts()).toEqual([])
  await set({ settingUp: false, ...end })
  expect(screen.queryAllByRole('button', { name: 'Review' })).toHaveLength(count)
})

test('the approval window opens by itself once, and the last 16 accounts are remembered', async () => {
  // Sixteen stored accounts plus 'me' make seventeen, so the oldest, 'user0', falls out of the
  // record.
  const earlier = Array.from({ length: 16 }, (_, index) => `user${index}`)
  localStorage.setItem(SK.secretQrAutoShown, JSON.stringify(earlier))
  const { controller, set } = open({ vault: { kind: 'none' } })
  await set({ status: { ...STATUS } })
  await set({ status: { ...STATUS } })
  expect(controller.joinShown).toHaveBeenCalledOnce()
  expect(localStorage.getItem(SK.secretQrAutoShown)).toBe(JSON.stringify([...earlier.slice(1), 'me']))
})

test('who removed the secret chats from this computer is invited back only after the next sign-in', async () => {
  const { controller, set } = open({ vault: { kind: 'none' }, hasLeft: true })
  await set({ status: { ...STATUS } })
  // Having left records the account at once, although no window was opened.
  expect([controller.joinShown.mock.calls, localStorage.getItem(SK.secretQrAutoShown)]).toEqual([[], '["me"]'])
  // The cleanup writes the earlier record back before the effects run again, so the account counts
  // as not yet shown.
  await set({ hasLeft: undefined })
  await set({ status: { ...STATUS } })
  expect(controller.joinShown).toHaveBeenCalledOnce()
})

test('an open window gets ten new codes in a row; a closed one ends the run and gets none', async () => {
  const { controller, set, closeWindow } = open()
  const show = () => set({ run: { role: 'newcomer', mainDrawn: true, phase: 'showing' } })
  const timeOut = () => set({ run: { role: 'newcomer', mainDrawn: true, phase: 'failed', reason: 'timed-out' } })
  // Each of the first ten time-outs asks for a new code. The eleventh finds ten renewals used and
  // asks for none.
  for (let minute = 0; minute < 11; minute++) {
    await show()
    await timeOut()
  }
  expect(controller.joinShown).toHaveBeenCalledTimes(10)
  // A code shown without a renewal under way starts the count afresh, so the last time-out would
  // be renewed if the window were still open. Closing the 'recovery' window is ignored, and
  // closing 'join' cancels the run once.
  await show()
  closeWindow('recovery')
  closeWindow('join')
  await timeOut()
  expect([controller.cancelRun.mock.calls.length, controller.joinShown.mock.calls.length]).toEqual([1, 10])
})
