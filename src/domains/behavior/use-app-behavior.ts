import { useEffect, useState } from 'react'
import type { Bridge } from '../../../bridge/api.ts'
import { loadAppBehavior, saveAppBehavior, useStored } from '../../ground/prefs/index.ts'
import { useSameRecord, useStable } from '../../ground/state/latest.ts'

export type AppBehavior = ReturnType<typeof useAppBehavior>

/** An installed copy opens at sign-in unless the person says otherwise. The system's login item is the only record. */
async function readLoginItem(settings: Bridge['settings']) {
  const [openAtLogin, canControlLoginItem] = await Promise.all([
    settings.getOpenAtLogin(),
    settings.canControlLoginItem(),
  ])
  if (!canControlLoginItem || loadAppBehavior().loginDefaultApplied) return { openAtLogin, canControlLoginItem }
  if (!openAtLogin) settings.setOpenAtLogin(true)
  saveAppBehavior({ loginDefaultApplied: true })
  return { openAtLogin: await settings.getOpenAtLogin(), canControlLoginItem }
}

/** How the window behaves. The page stores the choices and tells the main process at every start. */
export function useAppBehavior() {
  const [{ closeToTray, backgroundResponsive }, change] = useStored(loadAppBehavior, saveAppBehavior)
  const [loginItem, setLoginItem] = useState({ openAtLogin: false, canControlLoginItem: true })

  useEffect(() => window.palvorin?.settings.setCloseToTray(closeToTray), [closeToTray])
  useEffect(() => window.palvorin?.settings.setBackgroundResponsive(backgroundResponsive), [backgroundResponsive])
  useEffect(() => {
    const settings = window.palvorin?.settings
    if (!settings) return
    settings.setTrayHintShown(loadAppBehavior().trayHintShown)
    void readLoginItem(settings).then(setLoginItem)
    return settings.onTrayHintShown(() => saveAppBehavior({ trayHintShown: true }))
  }, [])

  const showOpenAtLogin = (openAtLogin: boolean) => setLoginItem((before) => ({ ...before, openAtLogin }))

  return useSameRecord({
    ...loginItem,
    closeToTray,
    backgroundResponsive,
    setCloseToTray: useStable((enabled: boolean) => change({ closeToTray: enabled })),
    setBackgroundResponsive: useStable((enabled: boolean) => change({ backgroundResponsive: enabled })),
    setOpenAtLogin: useStable((enabled: boolean) => {
      showOpenAtLogin(enabled)
      window.palvorin?.settings.setOpenAtLogin(enabled)
      // The system may refuse: the switch then shows the real state.
      void window.palvorin?.settings.getOpenAtLogin().then(showOpenAtLogin)
    }),
  })
}
