/*
 * Runs the hook against a fake bridge, pushes statuses by hand and reads the banner fields and
 * toasts that result. The tests cover which of several reports wins and what the person is told
 * when an action fails. Everything renders in `StrictMode`, where React runs effects an extra time
 * in development, so subscribing twice has to do no harm.
 */
import { act, renderHook } from '@testing-library/react'
import { StrictMode } from 'react'
import { expect, test, vi } from 'vitest'
import type { UpdateStatus } from '../../../bridge/records.ts'
import type { UpdateBridge } from './updates.ts'
import { useAutoUpdate } from './use-auto-update.ts'

/**
 * The default answers describe a bridge where all goes well, so each test overrides only the call
 * that it's about.
 */
async function mount(answers: Partial<UpdateBridge> = {}) {
  // `StrictMode` subscribes, unsubscribes and subscribes again. The set shows only the listeners
  // that are still wanted.
  const listeners = new Set<(status: UpdateStatus) => void>()
  const bridge: UpdateBridge = {
    onUpdateStatus(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    getFailedInstall: async () => null,
    canSelfUpdate: async () => true,
    restartToUpdate: async () => ({ ok: true }),
    checkForUpdate: async () => ({ checked: true }),
    ...answers,
  }
  const toasts: string[] = []
  const toast = (text: string, kind?: string) => void toasts.push(`${kind}: ${text}`)
  const { result } = renderHook(() => useAutoUpdate(toast, bridge), { wrapper: StrictMode })
  // Lets the two startup answers settle inside `act`, so a test begins with them already in the
  // state.
  await act(async () => {})
  const push = (status: UpdateStatus) =>
    act(() => {
      for (const listener of listeners) listener(status)
    })
  return { result, toasts, push }
}

test('a download is announced once, shows its progress and ends ready', async () => {
  const { result, toasts, push } = await mount()
  // A status without a percentage counts as 0, and the 104 further down is cut to 100.
  push({ state: 'downloading', version: '2.0.0' })
  expect(result.current.downloadPercent).toBe(0)
  push({ state: 'downloading', percent: 104 })
  expect(result.current.downloadPercent).toBe(100)
  push({ state: 'downloaded', version: '2.0.0' })
  expect(result.current).toMatchObject({ downloaded: true, version: '2.0.0', downloadPercent: null })
  expect(toasts).toEqual(['info: Downloading update v2.0.0…'])
})

test('a blocked installer is tried again on request, until a newer download supersedes it', async () => {
  // Every refusal code other than `UNVERIFIED` is recorded as a blocked installer.
  const restartToUpdate = vi.fn<UpdateBridge['restartToUpdate']>(async () => ({ ok: false, code: 'ENOENT' }))
  const { result, toasts, push } = await mount({ restartToUpdate })
  push({ state: 'downloaded', version: '2.0.0' })
  await act(result.current.restart)
  expect(toasts).toEqual(['error: Windows blocked the installer — Palvorin is still on this version.'])

  // This status has no version, yet the retry still goes to the installer because `blocked` is
  // set. The second refusal then keeps 2.0.0 as the blocked version.
  push({ state: 'error', message: 'offline' })
  await act(result.current.retryFailedInstall)
  expect(restartToUpdate).toHaveBeenCalledTimes(2)
  // The same version being ready again changes nothing: 2.0.0 equals the blocked one, so the
  // failure stays in front.
  push({ state: 'downloaded', version: '2.0.0' })
  expect(result.current).toMatchObject({ downloaded: false, failedInstall: { version: '2.0.0', reason: undefined } })

  // While 2.1.0 is still downloading, 2.0.0 remains blocked. The retry therefore installs, this
  // time through `keepCall`, and the bridge's own count stays at 2.
  push({ state: 'downloading', version: '2.1.0', percent: 50 })
  const keepCall = vi.fn()
  await act(() => result.current.retryFailedInstall(keepCall))
  expect([keepCall.mock.calls.length, restartToUpdate.mock.calls.length]).toEqual([1, 2])
  // 2.1.0 differs from the blocked 2.0.0, so the restart is offered again.
  push({ state: 'downloaded', version: '2.1.0' })
  expect(result.current).toMatchObject({ downloaded: true, version: '2.1.0', failedInstall: null })
})

test('a refusal goes before a failure of the last run, both wait behind a ready update, and Dismiss ends both', async () => {
  // The failure is handed out once. The extra effect run gets null, which must not clear it.
  const verdicts = [{ version: '1.5.0', runningVersion: '1.0.0' }]
  const { result, push } = await mount({ getFailedInstall: async () => verdicts.pop() ?? null })
  expect(result.current.failedInstall).toEqual({ version: '1.5.0' })
  push({ state: 'unverified', version: '3.0.0' })
  // The ready update hides the refusal of 3.0.0 without erasing it, so the error status below
  // brings that refusal back, ahead of the older 1.5.0.
  push({ state: 'downloaded', version: '2.0.0' })
  expect(result.current).toMatchObject({ downloaded: true, failedInstall: null })
  push({ state: 'error' })
  expect(result.current.failedInstall).toEqual({ version: '3.0.0', reason: 'unverified' })
  // Had only the refusal been cleared, the failure of 1.5.0 would show next.
  act(result.current.dismissFailedInstall)
  expect(result.current.failedInstall).toBeNull()
})

test('a stray copy says only that it is one', async () => {
  const { result, push } = await mount({ canSelfUpdate: async () => false })
  // Even a finished download doesn't get past `selfUpdatable: false`, which is looked at first.
  push({ state: 'downloaded', version: '2.0.0' })
  expect(result.current).toMatchObject({ cannotSelfUpdate: true, downloaded: false })
})

/**
 * A function, so that the rejection arises only when the bridge is called and its caller can catch
 * it.
 */
const fail = () => Promise.reject(new Error('gone'))

// Each row names the action, the bridge's answer and a part of the last toast. For `not-packaged`
// nothing follows the first toast, so "Checking" is still the last one.
test.each<['restart' | 'retryFailedInstall', Partial<UpdateBridge>, string]>([
  ['restart', { restartToUpdate: async () => ({ ok: false, code: 'UNVERIFIED' }) }, 'error: The update could not be'],
  ['restart', { restartToUpdate: fail }, 'error: Could not restart'],
  [
    'retryFailedInstall',
    { checkForUpdate: async () => ({ checked: false, reason: 'throttled' }) },
    'warn: Just checked',
  ],
  [
    'retryFailedInstall',
    { checkForUpdate: async () => ({ checked: false, reason: 'not-packaged' }) },
    'info: Checking',
  ],
  ['retryFailedInstall', { checkForUpdate: fail }, 'error: Could not check'],
])('%s tells the person how it ended, case %#', async (action, answers, lastToast) => {
  const { result, toasts } = await mount(answers)
  // Nothing is downloaded or blocked here, so `retryFailedInstall` asks for a check instead of
  // installing.
  await act(async () => void (await result.current[action]()))
  expect(toasts.at(-1)).toContain(lastToast)
  // None of these endings leaves a failure in the state, not even the `UNVERIFIED` answer, which
  // only shows a toast.
  expect(result.current.failedInstall).toBeNull()
})
