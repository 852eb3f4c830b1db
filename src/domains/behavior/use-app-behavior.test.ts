import { act, renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { CH } from '../../../bridge/channels.ts'
import { playMain } from '../../test-bridge.ts'
import { useAppBehavior } from './use-app-behavior.ts'

interface Computer {
  installed: boolean
  registered: boolean
  refuses?: boolean
}

async function start(computer: Computer) {
  const main = playMain()
  main.serve(CH.settings.canControlLoginItem, () => computer.installed)
  main.serve(CH.settings.getOpenAtLogin, () => computer.registered)
  main.serve(CH.settings.setOpenAtLogin, (enabled) => {
    if (!computer.refuses) computer.registered = enabled
  })
  const { result } = renderHook(useAppBehavior)
  await act(async () => {})
  return { main, result }
}

test('opening at sign-in is switched on once, when first installed, and stays off when turned off', async () => {
  const computer = { installed: false, registered: false }
  expect((await start(computer)).result.current).toMatchObject({ openAtLogin: false, canControlLoginItem: false })

  computer.installed = true
  const { result } = await start(computer)
  expect([result.current.openAtLogin, computer.registered]).toEqual([true, true])
  await act(async () => result.current.setOpenAtLogin(false))
  expect([(await start(computer)).result.current.openAtLogin, computer.registered]).toEqual([false, false])
})

test('a login item that the system refuses doesn’t show as on', async () => {
  const { result } = await start({ installed: true, registered: false, refuses: true })
  expect(result.current.openAtLogin).toBe(false)
  await act(async () => result.current.setOpenAtLogin(true))
  expect(result.current.openAtLogin).toBe(false)
})

test('the main process hears each choice at once, and again at the next start', async () => {
  const computer = { installed: false, registered: false }
  const told = ({ calls }: ReturnType<typeof playMain>) =>
    [CH.settings.setCloseToTray, CH.settings.setBackgroundResponsive, CH.settings.setTrayHintShown].map((channel) =>
      calls(channel).flat(),
    )
  const { main, result } = await start(computer)
  act(() => result.current.setCloseToTray(false))
  act(() => result.current.setBackgroundResponsive(false))
  main.push(CH.settings.trayHintShown)
  expect(told(main)).toEqual([[true, false], [true, false], [false]])
  expect(told((await start(computer)).main)).toEqual([[false], [false], [true]])
})
