import { fireEvent, screen } from '@testing-library/dom'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { CodeViewEntries } from '../../shared/code-windows.ts'
import { startSecretJoin } from './join.ts'
import { startSecretQr } from './qr.ts'
import { startSecretRestore } from './restore.ts'

const ADDRESS = { answerBase: 'https://x.invalid', nonce: 'n', title: 'Title', ok: 'Yes', cancel: 'No' }
const navigate = vi.spyOn(location, 'assign').mockImplementation(() => {})

const call = <Name extends keyof CodeViewEntries>(name: Name, ...payload: Parameters<CodeViewEntries[Name]>) =>
  Reflect.get(window, name)(...payload)
const press = (name: string) => screen.getByRole('button', { name }).click()

beforeEach(() => {
  document.body.innerHTML = '<div id="popout-root"></div>'
  navigate.mockClear()
})
afterEach(() => vi.useRealTimers())

test('Finish is dead until a full pause after the last arming, and the question is drawn once', () => {
  vi.useFakeTimers()
  startSecretJoin()
  const texts = { windowTitle: '', lead: '<b>lead</b>', digits: ['1', '2'], takeover: '', foot: '' }
  const payload = { ...ADDRESS, ...texts, theme: 'light', armMs: 1000 } as const
  expect(call('__palvorinSecretJoin', payload)).toHaveProperty('height')
  expect(call('__palvorinSecretJoin', payload)).toBeNull()
  expect([document.activeElement?.textContent, document.querySelector('b, .warning')]).toEqual(['No', null])
  screen.getByRole('group', { name: '1 2' })

  for (const waitMs of [1000, 500, 999]) {
    press('Yes')
    vi.advanceTimersByTime(waitMs)
    if (waitMs !== 999) call('__palvorinSecretJoinRearm')
  }
  press('Yes')
  expect(navigate).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  press('Yes')
  expect(navigate.mock.calls).toEqual([['https://x.invalid/finish/n']])
})

test('the QR view shows numbers or a code, and neither once it has ended', () => {
  startSecretQr()
  const shown = { qr: 'qr', title: 'T', body: 'B', ownLabel: '', own: '12', hidden: 'H', code: 'CODE' }
  const textAfter = (change: object) => {
    call('__palvorinSecretQr', { ...shown, copy: { label: 'Copy', url: 'u' }, ...change })
    return document.body.textContent
  }
  const changes = [{}, { qr: 'x'.repeat(9000), body: 'other' }, { ownLabel: 'Own' }, { qr: '' }]
  expect(changes.map(textAfter)).toEqual(['TBCODECopyH', 'TBCODECopyH', 'TBOwn12H', 'TB'])
})

test('the restore view offers the refused code again, sends no blank one, and Escape cancels', () => {
  startSecretRestore()
  call('__palvorinSecretRestore', { ...ADDRESS, body: '', label: 'Key', error: 'Typo', value: ' a/b ' })
  const field = screen.getByRole('textbox', { name: 'Key', description: 'Typo' })
  fireEvent.keyDown(field, { key: 'Enter' })
  fireEvent.change(field, { target: { value: '  ' } })
  press('Yes')
  fireEvent.keyDown(field, { key: 'Escape' })
  expect(navigate.mock.calls.flat()).toEqual(['https://x.invalid/submit/n/a%2Fb', 'https://x.invalid/cancel/n'])
})
