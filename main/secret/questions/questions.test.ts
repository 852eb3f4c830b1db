/*
 * Checks the questions from request to answer against a fake platform, where a queued button index
 * plays the person. The first tests follow the pressed buttons, the parent window, the input hold
 * and an abort through the real dialog code. The last one skips the dialogs and matches the
 * wording alone.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { inputHeld } from '../input-hold.ts'
import { FakeWindow, platform } from '../windows/test-platform.ts'
import { cancelQuestions, confirm, confirmKeysChanged, type SecretConfirmRequest } from './index.ts'
import { secretConfirmText } from './texts.ts'

vi.mock('electron', async () => (await import('../windows/test-platform.ts')).platform)

const { showMessageBox } = platform.dialog
/**
 * Made before every other window, because the question is expected over the oldest one.
 */
const main = new FakeWindow()
const phone = { label: 'Pixie', platform: 'android' }
const desk = { label: 'Desk', platform: 'desktop' }
const approve = { kind: 'approve', ...phone, fingerprint: ['1', '2'], own: [], via: 'code' } as const
const restore = { kind: 'restore', ...desk, others: [], stale: false, oldClaims: [] } as const
const accept = { kind: 'accept', contactId: 'u_ben', safety: ['1', '2'] } as const

// A reset also drops answers that were queued but not used, which would otherwise press a button
// in the next test.
beforeEach(() => void showMessageBox.mockReset())

// A scan shows three buttons, so its yes is index 2. Index 1 opens the numbers, a box of two
// buttons, where 1 is the yes and 0 still cancels everything.
test.each<[SecretConfirmRequest, number[], unknown]>([
  [approve, [0], false],
  [approve, [1], true],
  [{ ...approve, via: 'scan' }, [2], true],
  [{ ...approve, via: 'scan' }, [1, 1], true],
  [{ ...approve, via: 'scan' }, [1, 0], false],
  [restore, [0], false],
  [restore, [1], { removeOthers: true }],
  [{ ...restore, others: [phone] }, [1], { removeOthers: false }],
])('the buttons pressed decide the answer (%#)', async (request, pressed, answer) => {
  for (const response of pressed) showMessageBox.mockResolvedValueOnce({ response, checkboxChecked: false })
  expect(await confirm(request)).toEqual(answer)
  expect(showMessageBox).toHaveBeenCalledTimes(pressed.length)
})

test('a question stands over the main window, holds the input, and defaults to Cancel', async () => {
  new FakeWindow()
  // The fake presses yes only if the input is held and the main window is visible at the moment
  // the box opens, so a true answer proves both.
  showMessageBox.mockImplementationOnce(async () => ({ response: inputHeld() && main.isVisible() ? 1 : 0 }))
  expect(await confirmKeysChanged()).toBe(true)
  const buttons = { buttons: ['Cancel', 'Yes, this was me'], defaultId: 0, cancelId: 0, noLink: true }
  expect(showMessageBox).toHaveBeenCalledWith(main, expect.objectContaining(buttons))

  // A dialog that fails must reach the caller as an error and still release the hold, or the input
  // would stay held for good.
  showMessageBox.mockRejectedValueOnce(new Error('no dialog'))
  await expect(confirm({ kind: 'create' })).rejects.toThrow('no dialog')
  expect(inputHeld()).toBe(false)
})

test('a yes that crosses a sign-out is a no', async () => {
  showMessageBox.mockResolvedValueOnce({ response: 1 })
  // Not awaited yet: the box has been asked for and its yes is waiting, but the abort comes before
  // the code reads it.
  const answer = confirm({ kind: 'wipe', sole: true })
  cancelQuestions()
  expect(await answer).toBe(false)
})

test.each<[Exclude<SecretConfirmRequest, { kind: 'join' }>, RegExp]>([
  [approve, /this phone right now.*:\n\n1 {2}2\n\nIf the numbers differ/],
  [{ ...approve, own: ['3', '4'] }, /2\n\nThis computer's own numbers.*: 3 {2}4\n\nIf/],
  [
    { kind: 'lost', lost: [phone, desk], kept: [desk] },
    /"Pixie" \(phone\), "Desk" \(computer\) and.*keys: Desk \(computer\)\./,
  ],
  [
    { ...restore, others: [phone], stale: true, oldClaims: ['A'] },
    /you keep\.\n\nIf you keep.*: A has not.*remove it\.$/,
  ],
  [
    { ...restore, others: [phone], oldClaims: ['A', 'B'] },
    /have them\.\n\nIf you keep.*: A, B have not.*remove them\.$/,
  ],
  [accept, /2\n\nIf anything differs/],
  [{ ...accept, linked: false }, /2\n\nTheir old identity did not vouch for this change\.\n\nIf/],
])('a question says only the paragraphs that apply (%#)', (request, expected) => {
  const { message, detail } = secretConfirmText(request, 'computer')
  // Joined into one string so that a single pattern can span the title and the detail. The blank
  // lines in the patterns show that a skipped paragraph leaves no gap.
  expect(`${message} ${detail}`).toMatch(expected)
})
