import { act, fireEvent, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { certified, lateAnswer, listed, uncertified } from '../../../domains/secret/identity/test-sync.ts'
import { type SecretSyncState, useSecretApi } from '../../../domains/secret/index.ts'
import { isOff, playScreen, press, STATUS } from '../test-screen.tsx'
import { SecretChatsSettingsSection } from './SecretChatsSettingsSection.tsx'

function Pane({ suspended }: { suspended?: boolean }) {
  const { state, controller } = useSecretApi((api) => api)
  return (
    state && controller && <SecretChatsSettingsSection secret={{ state, actions: controller }} suspended={suspended} />
  )
}

const V2 = { v2Switch: true, vault: certified({ v2: true }) }
const open = (state?: Partial<SecretSyncState>) => playScreen(<Pane />, state)
const rows = () =>
  [...document.querySelectorAll('[data-setting-id]')]
    .map((row) => row.getAttribute('data-setting-id')?.split('.')[1])
    .join(' ')

test.each([
  [{ vault: uncertified() }, 'thisDevice startFresh limits'],
  [{ vault: V2.vault }, 'thisDevice devices approve startFresh limits'],
  [V2, 'thisDevice devices approve recovery pair lost startFresh limits'],
  [{ ...V2, vault: certified({ v2: true, disowned: true }) }, 'thisDevice devices approve startFresh limits'],
])('the rows follow this computer’s standing: %#', (state, expected) => {
  open(state)
  expect(rows()).toBe(expected)
})

test('only a whole code is sent, and it leaves the field at once', async () => {
  const { controller } = open()
  const field = screen.getByRole<HTMLInputElement>('textbox', { name: 'Approval code' })
  for (const value of ['ABCD-EFGH-JKMN-PQR', 'ABCD-EFGH-JKMN-PQRU', 'abcd efgh-ilo1 pqrs']) {
    fireEvent.change(field, { target: { value } })
    await act(async () => fireEvent.submit(field))
  }
  expect([controller.approve.mock.calls, field.value]).toEqual([[[{ kind: 'code', code: 'abcd efgh-ilo1 pqrs' }]], ''])
})

test('while a device is approved, the keyboard’s place is the status of it', async () => {
  const { set } = open()
  const field = screen.getByRole('textbox', { name: 'Approval code' })
  field.focus()
  fireEvent.change(field, { target: { value: 'ABCD-EFGH-JKMN-PQRS' } })
  await act(async () => fireEvent.submit(field))
  await set({ run: { role: 'approver', phase: 'waiting' } })
  expect(document.activeElement?.textContent).toContain('Waiting for the new device…')
  expect(document.activeElement?.textContent).not.toContain('Approve a new device')
  await set({ run: { role: 'approver', phase: 'publishing' } })
  expect(screen.queryByRole('button', { name: 'Cancel' })).toBeNull()
})

test.each([
  [V2, 'lostOrStolen', /^Done — your keys changed/],
  [{}, 'removeDevice', /start fresh below too/],
] as const)('a stolen device: %#', async (state, verb, words) => {
  const { controller } = open(state)
  controller[verb].mockResolvedValue('ok')
  await press('Remove laptop')
  await press('It was lost or stolen')
  expect(controller[verb].mock.calls.flat(2)).toEqual(['laptop'])
  screen.getByText(words)
})

test.each([
  [certified(), false, 1],
  [certified(), true, 0],
  [uncertified({ red: true }), false, 1],
  [uncertified(), false, 0],
])('who can stop a reset: %#', (vault, mine, buttons) => {
  open({ vault, status: { ...STATUS, pendingReset: { resetId: 'r', landsAt: 0, mine } } })
  expect(screen.queryAllByRole('button', { name: 'Stop this reset' })).toHaveLength(buttons)
  expect(isOff('Start fresh…')).toBe(true)
})

test('starting fresh takes a second press, and the focus stays in its row', async () => {
  const { controller } = open()
  controller.startFresh.mockResolvedValue({ ok: false, refused: 'rate-limited' })
  await press('Start fresh…')
  expect([controller.startFresh.mock.calls, document.activeElement?.textContent]).toEqual([[], 'Cancel'])
  await press('Start fresh')
  screen.getByText(/^Too many changes/)
  expect(document.activeElement?.textContent).toBe('Start fresh…')
})

test('a search cancels the code that this pane shows', async () => {
  const { controller, set, redraw } = open({ vault: uncertified() })
  await press('Use a code instead')
  await set({ run: { role: 'newcomer', phase: 'showing', code: 'CODE' } })
  redraw(<Pane suspended />)
  expect(controller.cancelRun).toHaveBeenCalledOnce()
})

test.each(['Cancel', 'window', 'tab', 'tab before it shows'])(
  'an unconfirmed recovery key is given up: %s',
  async (way) => {
    const { controller, closeWindow, redraw } = open(V2)
    const shown = lateAnswer<'shown'>()
    controller.recoveryShow.mockReturnValue(shown.promise)
    await press('Save a recovery key')
    if (way === 'tab before it shows') redraw(null)
    await act(async () => shown.resolve('shown'))
    if (way === 'Cancel') await press('Cancel')
    if (way === 'window') closeWindow('recovery')
    if (way === 'tab') redraw(null)
    expect([controller.recoveryCancel.mock.calls.length, screen.queryByText('I saved it')]).toEqual([1, null])
  },
)

test('closing the key’s window while it is being saved doesn’t give it up', async () => {
  const { controller, closeWindow } = open(V2)
  const saved = lateAnswer<'pending'>()
  controller.recoveryShow.mockResolvedValue('shown')
  controller.recoverySave.mockReturnValue(saved.promise)
  await press('Save a recovery key')
  expect(document.activeElement?.textContent).toBe('I saved it')
  await press('I saved it')
  closeWindow('recovery')
  await act(async () => saved.resolve('pending'))
  screen.getByText(/isn’t confirmed yet/)
  expect(controller.recoveryCancel).not.toHaveBeenCalled()
})

test('a ticked device that was removed meanwhile isn’t reported as lost', async () => {
  const withDevices = (...ids: string[]) => certified({ v2: true, devices: ids.map(listed) })
  const { controller, set } = open({ ...V2, vault: withDevices('desk', 'laptop', 'phone') })
  controller.lostOrStolen.mockResolvedValue('declined')
  await press('A device was lost or stolen…')
  for (const box of screen.getAllByRole('checkbox')) fireEvent.click(box)
  await set({ vault: withDevices('desk', 'phone') })
  await press('Remove and change keys')
  expect(controller.lostOrStolen).toHaveBeenCalledWith(['phone'])
  expect([screen.queryByRole('checkbox'), document.querySelector('.note')]).toEqual([null, null])
})

test('closing the pairing window cancels its run; plain alerts wait for no run', async () => {
  const { controller, closeWindow } = open({
    ...V2,
    run: { role: 'approver', phase: 'waiting', pair: true },
    b2Alerts: [
      { kind: 'keys-changed', key: 'aik', at: 1 },
      { kind: 'evicted', key: 'hk', at: 1 },
    ],
  })
  expect([isOff('Yes, this was me'), isOff('OK')]).toEqual([true, false])
  closeWindow('pair')
  expect(controller.cancelRun).toHaveBeenCalledOnce()
})
