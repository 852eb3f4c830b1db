import { useMemo } from 'react'
import { loadPresencePrefs, type PresencePrefs, savePresencePrefs, useStored } from '../../../ground/prefs/index.ts'

export type PresencePrefsApi = ReturnType<typeof usePresencePrefs>

const save = (changes: Partial<PresencePrefs>) => savePresencePrefs({ ...loadPresencePrefs(), ...changes })

export function usePresencePrefs() {
  const [prefs, change] = useStored(loadPresencePrefs, save)
  return useMemo(
    () => ({ prefs, setAutoBusyInCall: (autoBusyInCall: boolean) => change({ autoBusyInCall }) }),
    [prefs, change],
  )
}
