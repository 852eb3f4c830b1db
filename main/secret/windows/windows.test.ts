/*
 * Runs the secret windows against a fake Electron, and at the end the shared state behind them.
 * The window factories get a manual clock, so a test can stand one millisecond before a limit and
 * then step over it. A scene opens a window, waits until its page has loaded, and returns handles
 * through which the test acts as the person, the page or the owner. Fake windows, input holds and
 * the capture guard are module state shared between tests, so a test must leave nothing held.
 */
import { BrowserWindow } from 'electron'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { manualClock } from '../../../shared/manual-clock.ts'
import {
  displayCaptureAllowed,
  noteCaptureEnded,
  secretCodeWindowAllowed,
  setSecretWindowProbe,
} from '../capture-guard.ts'
import { holdInput, inputHeld, onInputHoldChange } from '../input-hold.ts'
import * as windows from './index.ts'
import { createJoinWindow } from './join-window.ts'
import { createQrWindow } from './qr-window.ts'
import { createRestoreWindow } from './restore-window.ts'
import { FakeWindow, loadedWindow, platform, settled } from './test-platform.ts'
import { SECRET_QR_WINDOW_TEXT, SECRET_RECOVERY_WINDOW_TEXT, secretJoinWindowText } from './texts.ts'

// Vitest hoists this call above the imports, so the factory loads the platform with its own import
// instead of using a binding from above.
vi.mock('electron', async () => (await import('./test-platform.ts')).platform)

const TEXT = secretJoinWindowText({ approver: ['11111', '22222'] })

afterEach(() => {
  for (const window of FakeWindow.all) window.close()
  // The hold count outlives a test. A window that closed without releasing its hold fails here,
  // and not in some later test.
  expect(inputHeld()).toBe(false)
})

describe('the join window', () => {
  async function scene(drawn?: unknown) {
    const clock = manualClock()
    const owner = new BrowserWindow()
    const join = createJoinWindow(clock)
    const answer = join.askSecretJoin(TEXT, owner)
    return { clock, owner, join, answer, window: await loadedWindow(drawn) }
  }

  // The pause is 800 ms, and 700 have passed when a row's event happens. Showing, Enter and Space
  // start nothing anew, so 100 more are enough (700 + 100 = 800). A typed letter or a regained
  // focus starts the pause again at 700, so Finish counts from 1500.
  test.each<[string, (window: FakeWindow) => unknown, number]>([
    ['it shows', () => {}, 100],
    ['Enter or Space, which delay nothing', (window) => ['Enter', ' '].map((key) => window.press(key)), 100],
    ['a typed letter', (window) => window.press('y'), 800],
    ['it regains the focus', (window) => window.emit('focus'), 800],
  ])('Finish counts only after a pause: %s', async (_, happen, waitMs) => {
    const { clock, owner, join, answer, window } = await scene()
    clock.advance(700)
    happen(window)
    clock.advance(waitMs - 1)
    expect(window.answer('finish')).toBe(true)
    clock.advance(1)
    // The pause is over here, yet an answer with an extra '0' must not count either: the question
    // stays open.
    expect(window.answer('finish', '0')).toBe(true)
    expect([join.secretJoinOpen(), inputHeld(), owner.isEnabled()]).toEqual([true, true, false])
    window.answer('finish')
    expect(await answer).toBe(true)
  })

  test.each<[string, (at: Awaited<ReturnType<typeof scene>>) => unknown]>([
    ['Cancel', ({ window }) => window.answer('cancel')],
    ['Escape', ({ window }) => window.press('Escape')],
    ['closing it', ({ window }) => window.close()],
    ['a lost page', ({ window }) => window.webContents.emit('render-process-gone')],
    ['a failed load', ({ window }) => window.webContents.emit('did-fail-load', {}, -2, '', '', true)],
    ['a minute', ({ clock }) => clock.advance(60_000)],
    ['a hidden owner', ({ owner }) => owner.emit('hide')],
    ['a minimised owner', ({ owner }) => owner.emit('minimize')],
  ])('%s is a no, and leaves nothing behind', async (_, end) => {
    const at = await scene()
    end(at)
    expect(await at.answer).toBe(false)
    expect([at.window.isDestroyed(), at.owner.isEnabled(), inputHeld()]).toEqual([true, true, false])
    expect([at.clock.pendingTimers(), at.owner.eventNames()]).toEqual([0, []])
  })

  test('it takes the height of its page within bounds, and no height is a no', async () => {
    // The height is kept between 200 and 640, and a fraction is rounded up: 300.2 gives 301. The
    // width stays 440.
    for (const [height, expected] of [
      [100, 200],
      [300.2, 301],
      [900, 640],
    ]) {
      expect((await scene({ height })).window.state).toMatchObject({ size: [440, expected], protected: true })
    }
    expect(await (await scene(null)).answer).toBe(false)
  })

  test('a question that is replaced while it reads the theme never opens', async () => {
    const join = createJoinWindow(manualClock())
    const owner = new BrowserWindow()
    const replaced = join.askSecretJoin(TEXT, owner)
    void join.askSecretJoin(TEXT, owner)
    expect(await replaced).toBe(false)
    await settled()
    // These are the owner and the second question's window.
    expect(FakeWindow.all).toHaveLength(2)
  })
})

// The code is what follows the slash, percent-decoded and at most 64 characters long. An encoded
// slash belongs to the code. %E0 begins a UTF-8 sequence that is never completed, so it cannot be
// decoded and gives null.
test.each([
  ['/a%2Fb%25', 'a/b%'],
  [`/${'x'.repeat(64)}`, 'x'.repeat(64)],
  [`/${'x'.repeat(65)}`, null],
  ['/', null],
  ['/%E0', null],
])('the restore window reads %s', async (rest, code) => {
  const answer = createRestoreWindow(manualClock()).askSecretRestoreCode()
  const window = await loadedWindow()
  window.answer('submit', '0/stray')
  window.answer('submit', rest)
  expect(await answer).toBe(code)
})

describe('the QR window', () => {
  const RECOVERY = { kind: 'recovery', text: SECRET_RECOVERY_WINDOW_TEXT, code: 'CODE', ttlMs: 600_000 } as const

  async function scene(options?: windows.SecretQrOptions) {
    const clock = manualClock()
    const page = new BrowserWindow().webContents
    const qr = createQrWindow(clock)
    const ended = vi.fn()
    qr.setSecretQrEnded(ended)
    // The tests below start from a code that has already replaced another. With the recovery
    // options, this also shows that a recovery code following one of its own kind is no ending,
    // since calls of the callback are counted from here.
    qr.showSecretQr('older', [], page, options)
    qr.showSecretQr('qr', [], page, options)
    const window = await loadedWindow()
    const painted = () => window.webContents.calls.at(-1)?.payload
    const copyUrl = () => String(Object(painted()?.copy).url)
    async function copy(url = copyUrl()) {
      window.navigate(url)
      await settled()
    }
    return { clock, page, qr, ended, window, painted, copy, copyUrl }
  }

  test('a join code is renewed behind whoever is writing, and outlives its minute only while nobody has answered it', async () => {
    const { clock, page, qr, window, painted } = await scene()
    clock.advance(60_000)
    expect(window.webContents.calls).toMatchObject([{ payload: { qr: 'qr' } }])
    const takeFocus = vi.spyOn(window, 'show')
    qr.showSecretQr('renewed', ['1', '2'], page)
    expect(takeFocus).not.toHaveBeenCalled()
    qr.answeredSecretQr()
    expect(painted()).toMatchObject({ qr: 'renewed', own: '1  2', body: SECRET_QR_WINDOW_TEXT.answered })
    // Once somebody has answered, the renewed code does run out. Its picture is emptied, but the
    // window stays open with the expired text.
    clock.advance(120_000)
    expect([painted()?.qr, painted()?.body, qr.secretQrOpen()]).toEqual(['', SECRET_QR_WINDOW_TEXT.expired, true])
  })

  test('a recovery key expires, closes a little later and then ends', async () => {
    const { clock, page, ended, window, painted } = await scene(RECOVERY)
    // The key lives for 600,000 ms and its window for 8,000 more. One millisecond before 608,000
    // the code has left the page, but the window is still there.
    clock.advance(607_999)
    expect(JSON.stringify(painted())).not.toContain('CODE')
    expect([painted()?.body, window.isDestroyed()]).toEqual([SECRET_RECOVERY_WINDOW_TEXT.expired, false])
    clock.advance(1)
    expect([window.isDestroyed(), ended.mock.calls]).toEqual([true, [['recovery', false]]])
    expect(page.send).not.toHaveBeenCalled()
  })

  // The second value given to the callback tells whether the person closed the window. Saving with
  // keepKey is no ending, and closing a pairing code does not touch a recovery window.
  test.each<[string, (at: Awaited<ReturnType<typeof scene>>) => unknown, unknown[]]>([
    ['another code takes its place', ({ qr, page }) => qr.showSecretQr('x', [], page), [['recovery', false]]],
    ['the person closes it', ({ window }) => window.close(), [['recovery', true]]],
    ['it is saved', ({ qr }) => qr.closeSecretQr('recovery', { keepKey: true }), []],
    ['a pairing code is closed', ({ qr }) => qr.closeSecretQr('pair'), []],
  ])('what becomes of a recovery key when %s', async (name, happen, endings) => {
    const at = await scene(RECOVERY)
    happen(at)
    expect(at.ended.mock.calls).toEqual(endings)
    expect(vi.mocked(at.page.send).mock.calls).toEqual(
      name.includes('person') ? [['secret:qr-closed', 'recovery']] : [],
    )
  })

  test('"Copied" is said only of a copy that worked, and an old address copies nothing', async () => {
    const { qr, page, painted, copy, copyUrl } = await scene(RECOVERY)
    const old = copyUrl()
    qr.showSecretQr('qr', [], page, RECOVERY)
    platform.clipboard.clear()
    await copy(old)
    // The first write fails, and the second reports success but leaves the clipboard empty. Both
    // must keep the label 'Copy'; the third really puts the code there and changes it.
    platform.clipboard.writeText.mockRejectedValueOnce(new Error('busy')).mockResolvedValueOnce(undefined)
    for (const label of ['Copy', 'Copy', SECRET_RECOVERY_WINDOW_TEXT.copied]) {
      expect(platform.clipboard.text).toBe('')
      await copy()
      expect(painted()?.copy).toMatchObject({ label })
    }
  })

  test.each([
    ['timer', 'CODE', ''],
    ['timer', 'a shopping list', 'a shopping list'],
    ['quit', 'CODE', ''],
    ['quit', 'a shopping list', 'a shopping list'],
  ])('the %s finds %j on the clipboard and leaves %j', async (by, found, left) => {
    const { clock, qr, copy } = await scene(RECOVERY)
    // The second copy starts the minute anew. A first timer that still ran would fire 1 ms into
    // the second round, and the code would be gone at the check.
    for (const _ of ['first', 'second']) {
      await copy()
      clock.advance(59_999)
      await settled()
      expect(platform.clipboard.text).toBe('CODE')
    }
    platform.clipboard.text = found
    if (by === 'quit') await qr.clearCopiedCodeOnQuit()
    else clock.advance(1)
    await settled()
    expect(platform.clipboard.text).toBe(left)
  })
})

test('an open code window refuses a share and is left out of the sources; a live share refuses code windows', () => {
  setSecretWindowProbe(windows.secretWindowOpen)
  void windows.askSecretRestoreCode()
  expect([displayCaptureAllowed(), secretCodeWindowAllowed()]).toEqual([false, true])
  expect(windows.secretWindowSourcePrefixes()).toEqual([`window:${FakeWindow.all[0]?.id}:`])
  windows.cancelSecretRestore()
  // The order in the array matters: a capture that has been allowed counts as live from then on,
  // so the first call returning true is what makes the second return false.
  expect([displayCaptureAllowed(), secretCodeWindowAllowed()]).toEqual([true, false])
  noteCaptureEnded()
  expect(secretCodeWindowAllowed()).toBe(true)
})

test('holds overlap, a release counts once, and a watcher that fails keeps no other from being told', () => {
  const told: boolean[] = []
  // The watcher that throws is registered first, so an exception that escaped would keep the
  // second from hearing anything.
  const stops = [onInputHoldChange(() => JSON.parse('')), onInputHoldChange((held) => told.push(held))]
  const [first, second] = [holdInput(), holdInput()]
  first()
  first()
  expect([inputHeld(), told]).toEqual([true, [true]])
  second()
  expect(told).toEqual([true, false])
  for (const stop of stops) stop()
})
