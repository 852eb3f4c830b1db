// Where the Android app is downloaded, by the server's own manifest.
import { useEffect, useState } from 'react'
import type { HttpResult } from '../../../../../bridge/records.ts'
import { isRecord } from '../../../../../shared/json.ts'
import { parseUrl } from '../../../../../shared/server.ts'
import { askServer, UNREACHABLE } from './requests.ts'

/**
 * `size` is greater than zero and `versionName` is not empty wherever `parseAndroidManifest` built
 * the value.
 */
export interface MobileAppInfo {
  versionName: string
  apkUrl: string
  size: number
}

export type MobileAppState = { at: 'loading' } | { at: 'error'; message: string } | { at: 'ready'; info: MobileAppInfo }

/**
 * Trailing slashes are cut first, so a base written with one, or several, gives the same path as a
 * base without, and no double slash gets into it.
 */
const androidManifestUrl = (webBase: string) => `${webBase.replace(/\/+$/, '')}/updates/android/latest.json`

/** A download that lies on another server is refused. */
function parseAndroidManifest(body: unknown, manifestUrl: string): MobileAppInfo | null {
  if (!isRecord(body)) return null
  const { versionName, apkUrl, size } = body
  // An empty version name counts as missing, and a size of 0 is refused like a negative one, so
  // the pane has no half-filled manifest to show.
  if (typeof versionName !== 'string' || !versionName || typeof size !== 'number' || size <= 0) return null
  const url = typeof apkUrl === 'string' ? parseUrl(apkUrl) : null
  // If this address doesn't parse, `manifest?.origin` is undefined and equals no origin, so the
  // download is refused. The protocol test after it can therefore read `manifest` without a null
  // check.
  const manifest = parseUrl(manifestUrl)
  // A "blob:" address has the origin of the address inside it.
  if (!url || url.origin !== manifest?.origin || url.protocol !== manifest.protocol) return null
  // The address is put together again from its checked parts, which leaves out a fragment and any
  // user name or password.
  return { versionName, apkUrl: url.origin + url.pathname + url.search, size }
}

/**
 * The order of the tests matters: a missing answer comes before any look at the status, and the
 * body is parsed for status 200 alone. A 200 with a bad manifest falls through to the last
 * message, which then says "HTTP 200".
 */
export function mobileAppState(result: HttpResult | null, webBase: string): MobileAppState {
  if (!result || result.status === 0) return { at: 'error', message: UNREACHABLE }
  const { status, body } = result
  if (status === 404) return { at: 'error', message: 'No Android app has been published on this server yet.' }
  const info = status === 200 && parseAndroidManifest(body, androidManifestUrl(webBase))
  if (info) return { at: 'ready', info }
  return { at: 'error', message: `The server’s app details look wrong (HTTP ${status}) — try again later.` }
}

export function useMobileAppInfo({ serverUrl, webBase }: { serverUrl: string; webBase: string }) {
  const [state, setState] = useState<MobileAppState>({ at: 'loading' })
  // Its value is shown nowhere. It is there to make the effect below run again for the same
  // server.
  const [tries, setTries] = useState(0)

  // biome-ignore lint/correctness/useExhaustiveDependencies: each new try fetches again
  useEffect(() => {
    // Belongs to one run of the effect. The cleanup turns it off, so a slow answer for an earlier
    // server or try can't overwrite the newer state.
    let wanted = true
    setState({ at: 'loading' })
    void askServer(({ mobileApp }) => mobileApp.getManifest(serverUrl)).then((result) => {
      if (wanted) setState(mobileAppState(result, webBase))
    })
    return () => {
      wanted = false
    }
  }, [serverUrl, webBase, tries])

  // Two calls from the same render set the same number, so they start one new fetch, not two.
  return { state, retry: () => setTries(tries + 1) }
}
