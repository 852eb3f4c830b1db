/*
 * Builds the controller of the secret threads on top of the identity controller and offers it to
 * components as a slice and a context. The controller is made once, while the options may change
 * with every render, so its callbacks look them up at the time of each call.
 */
import { useEffect } from 'react'
import { domainContext, type Slice, selectorHook } from '../../ground/gateway/slice.ts'
import { useLatest } from '../../ground/state/latest.ts'
import type { Source } from '../../ground/state/source.ts'
import { useOnce } from '../../ground/state/store.ts'
import { SecretDmController } from './dms/controller.ts'
import type { SecretDmDeps } from './dms/core.ts'
import { type ControllerApi, controllerSlice, type SecretApi } from './sync.ts'

export type SecretDmsApi = ControllerApi<SecretDmController>

interface SecretDmOptions extends Omit<SecretDmDeps, 'host' | 'identity' | 'clock'> {
  identity: Source<SecretApi>
}

function createController(latest: { readonly current: SecretDmOptions }): SecretDmController | null {
  const { outbox, yieldEvery } = latest.current
  const identity = latest.current.identity.get().controller
  // Without an identity controller there is no vault to work with, and the slice then holds no
  // controller.
  if (!identity) return null
  return new SecretDmController({
    identity,
    host: identity.host,
    outbox,
    yieldEvery,
    // Reads `latest.current` inside the arrow: passing `send` itself would tie the controller to
    // the first render's function.
    send: (frame) => latest.current.send(frame),
    // Options that cannot tell count as live.
    isLive: () => latest.current.isLive?.() ?? true,
    onIncoming: (peerId, row) => latest.current.onIncoming?.(peerId, row),
    onReadElsewhere: (peerId, upToTs) => latest.current.onReadElsewhere?.(peerId, upToTs),
  })
}

/** One controller serves every sign-in, over the identity controller's own vault. */
export function useSecretDmSync(options: SecretDmOptions): Slice<SecretDmsApi> {
  const latest = useLatest(options)
  const slice = useOnce(() => controllerSlice(createController(latest)))
  // `attach` returns its own detach function, which React runs as the effect's cleanup.
  useEffect(() => slice.api.get().controller?.attach(), [slice])
  return slice
}

export const SecretDmsContext = domainContext<SecretDmsApi>('useSecretDmsApi')
export const useSecretDmsApi = selectorHook(SecretDmsContext)

export const useSecretThreads = () => useSecretDmsApi(({ state }) => state?.threads ?? null)
