/*
 * Connects one SecretSyncController to the gateway as a slice and offers its state to components
 * through a context and a selector hook. Frames and resets go into the controller through the
 * slice, and changes come back through the controller's own subscription. Without a host, the api
 * holds nulls and frames are ignored.
 */
import { domainContext, type Send, type Slice, selectorHook } from '../../ground/gateway/slice.ts'
import { useLatest } from '../../ground/state/latest.ts'
import { constant, derived } from '../../ground/state/source.ts'
import { useOnce } from '../../ground/state/store.ts'
import type { SecretHost, SecretHttpPost } from './host.ts'
import { SecretSyncController } from './identity/controller.ts'
import type { SecretDevice } from './identity/core.ts'

/** Both are null when the page has no vault. */
export interface ControllerApi<Controller extends { state: unknown }> {
  state: Controller['state'] | null
  controller: Controller | null
}

export type SecretApi = ControllerApi<SecretSyncController>

interface SliceController extends Pick<Slice<unknown>, 'handle' | 'reset'> {
  readonly state: unknown
  subscribe(listener: () => void): () => void
}

export function controllerSlice<Controller extends SliceController>(
  controller: Controller | null,
): Slice<ControllerApi<Controller>> {
  if (!controller) return { api: constant({ state: null, controller: null }), handle() {}, reset() {} }
  // Adapts the controller to the source shape that derived expects. The getter reads the state on
  // each call, so a state object replaced by the controller is seen.
  const state = { get: () => controller.state, subscribe: (listener: () => void) => controller.subscribe(listener) }
  return {
    api: derived([state], () => ({ state: controller.state, controller })),
    handle: (frame) => controller.handle(frame),
    reset: () => controller.reset(),
  }
}

interface SecretSyncOptions {
  send: Send
  host?: SecretHost
  device?(): SecretDevice
  httpPost?: SecretHttpPost
}

/** One controller serves every sign-in and server; it reads the latest options when it needs them. */
export function useSecretSync(options: SecretSyncOptions): Slice<SecretApi> {
  const latest = useLatest(options)
  return useOnce(() => {
    // The host is fixed when the controller is built. The other options go through latest, because
    // values captured here would stay those of the first render.
    const { host } = options
    if (!host) return controllerSlice<SecretSyncController>(null)
    return controllerSlice(
      new SecretSyncController({
        host,
        send: (frame) => latest.current.send(frame),
        device: () => latest.current.device?.() ?? { label: 'Device', platform: 'desktop' },
        // Without an httpPost the controller receives status 0 and a null body, so it has a
        // response to judge instead of undefined.
        httpPost: async (path, body) => latest.current.httpPost?.(path, body) ?? { status: 0, body: null },
      }),
    )
  })
}

export const SecretContext = domainContext<SecretApi>('useSecretApi')
export const useSecretApi = selectorHook(SecretContext)
