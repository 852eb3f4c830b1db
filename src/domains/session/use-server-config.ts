import { useEffect, useMemo } from 'react'
import { httpBase, httpOriginOf, isOfficialServer, SIGNALING_URL } from '../../../shared/server.ts'
import { loadPrefs, savePrefs, setMediaServer, validateServerUrl } from '../../ground/prefs/index.ts'
import { useStable } from '../../ground/state/latest.ts'
import { createStore, useOnce, useStore } from '../../ground/state/store.ts'
import { useToast } from '../../ground/ui/feedback/index.ts'
import { notifyDirectPartialsCleared } from '../media/index.ts'

/** What the controls for the address need. */
export interface ServerApi {
  value: string
  defaultUrl: string
  /** Returns what is wrong with the typed address, or `null` once it is in use. */
  onSave(typed: string): string | null
  onReset(): void
}

/** Checked again: the storage can hold what no form would have taken. */
function savedAddress(): string | null {
  const { server } = loadPrefs()
  return server && !validateServerUrl(server) ? server : null
}

/** The environment's address if it may be used, else the built-in one. */
async function addressWhenNoneSaved(onRefused: (problem: string) => void): Promise<string> {
  const override = await window.palvorin?.getSignalingUrl().catch((error) => {
    console.warn('[server] asking for the environment’s address failed', error)
  })
  if (!override) return SIGNALING_URL
  const problem = validateServerUrl(override)
  if (problem) onRefused(problem)
  return problem ? SIGNALING_URL : override.trim()
}

/** Where `onReset` leads. */
export const addressAfterReset = (): Promise<string> => addressWhenNoneSaved(() => {})

const SIGN_OUT_FIRST =
  'Sign out first to use a server that is not an official Palvorin address: this login would be sent to it.'

/** Why someone who is signed in may not switch to that address, or `null`. */
export function problemWhileSignedIn(target: string, { value, defaultUrl }: ServerApi): string | null {
  return ['', value, defaultUrl].includes(target) || isOfficialServer(target) ? null : SIGN_OUT_FIRST
}

function clearPartialTransfers(): void {
  window.palvorin?.media.partialClear().then(
    () => notifyDirectPartialsCleared(),
    (error) => console.warn('[server] clearing partly received files failed', error),
  )
}

/**
 * The one server that the page talks to. `serverUrl` is `null` for the first moments, until the environment has been
 * asked: nothing may go to the built-in server meanwhile.
 */
export function useServerConfig() {
  const toast = useToast()
  const inUse = useOnce(() => createStore(savedAddress() ?? (window.palvorin ? null : SIGNALING_URL)))
  const serverUrl = useStore(inUse)

  const switchTo = (address: string) => {
    if (inUse.get() !== null && inUse.get() !== address) clearPartialTransfers()
    inUse.set(address)
  }

  const switchToDefault = useStable(async () => {
    const address = await addressWhenNoneSaved((problem) =>
      toast(`PALVORIN_SIGNALING_URL was ignored. ${problem}`, 'error', { key: 'server-override' }),
    )
    if (!savedAddress()) switchTo(address)
  })

  const setServerOverride = useStable((typed: string) => {
    const problem = validateServerUrl(typed)
    if (problem) return problem
    savePrefs({ server: typed.trim() })
    switchTo(typed.trim())
    return null
  })

  const resetServerOverride = useStable(() => {
    savePrefs({ server: '' })
    void switchToDefault()
  })

  useEffect(() => {
    if (inUse.get() === null) void switchToDefault()
  }, [inUse, switchToDefault])

  useEffect(() => {
    if (serverUrl) window.palvorin?.setUpdateServer(serverUrl)
  }, [serverUrl])

  const value = serverUrl ?? SIGNALING_URL
  setMediaServer(value)
  const serverApi = useMemo<ServerApi>(
    () => ({ value, defaultUrl: SIGNALING_URL, onSave: setServerOverride, onReset: resetServerOverride }),
    [value, setServerOverride, resetServerOverride],
  )
  const inviteBase = httpOriginOf(value) || httpBase(value)
  return { serverUrl, setServerOverride, resetServerOverride, inviteBase, serverApi }
}
