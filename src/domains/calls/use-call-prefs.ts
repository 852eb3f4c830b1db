import { useMemo } from 'react'
import { loadCallPrefs, saveCallPrefs, useStored } from '../../ground/prefs/index.ts'

export type CallPrefsApi = ReturnType<typeof useCallPrefs>

export function useCallPrefs() {
  const [prefs, change] = useStored(loadCallPrefs, saveCallPrefs)
  return useMemo(
    () => ({ prefs, setAutoLeaveWhenAlone: (autoLeaveWhenAlone: boolean) => change({ autoLeaveWhenAlone }) }),
    [prefs, change],
  )
}
