/*
 * Ties a device link to the life of a React component. It builds the link with the real clock and
 * with calls through the bridge, starts it in an effect, and hands its state and a refresh to the
 * component. A new server URL builds a new link, and the effect's cleanup stops the old one.
 */
import { useEffect, useMemo } from 'react'
import { systemClock } from '../../../../../shared/clock.ts'
import { useStable } from '../../../../ground/state/latest.ts'
import { useStore } from '../../../../ground/state/store.ts'
import { createDeviceLink, type SecretLink } from './device-link.ts'
import { askServer } from './requests.ts'

/** While `suspended`, nothing is minted, polled or protected. */
export function useDeviceLink(
  serverUrl: string,
  suspended: boolean,
  secretLink: SecretLink | null,
  onLinked: () => void,
) {
  const onRedeemed = useStable(onLinked)
  const link = useMemo(
    () =>
      createDeviceLink({
        clock: systemClock,
        mint: () => askServer(({ auth }) => auth.linkNew(serverUrl)),
        statusOf: (code) => askServer(({ auth }) => auth.linkStatus(serverUrl, code)),
        // Being async, it gives a promise even where there is no bridge, and turns a throw into a
        // rejection, which the link handles.
        protect: async (on) => window.palvorin?.secret.protect(on),
        onRedeemed,
      }),
    [serverUrl, onRedeemed],
  )
  // `start` returns the link's `stop`, which serves as the cleanup. A changed `secretLink`
  // therefore ends the code on screen and mints another.
  useEffect(() => (suspended ? undefined : link.start(secretLink)), [link, suspended, secretLink])
  return { state: useStore(link.state), refresh: () => void link.refresh() }
}
