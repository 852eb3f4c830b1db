import { act, renderHook } from '@testing-library/react'
import type { ReactNode } from 'react'
import { vi } from 'vitest'
import type { ClientFrame, ServerFrame, UserRecord } from '../../shared/frames/index.ts'
import { createGatewayChannel } from '../ground/gateway/channel.ts'
import { CONNECTED } from '../ground/gateway/test-connected.ts'
import { constant, derived, type Source } from '../ground/state/source.ts'
import { createStore } from '../ground/state/store.ts'
import { type GatewayDomains, GatewayProvider } from './contexts.tsx'
import { type SyncOptions, useGatewaySyncs } from './syncs.ts'

type Name = keyof GatewayDomains

/** By domain: fields and actions that replace the real ones. */
export type Played = { [Domain in Name]?: Partial<ReturnType<GatewayDomains[Domain]['get']>> }

interface PlayOptions extends Partial<SyncOptions> {
  /** Whole sources in place of the slices, such as a core on a manual clock. `hear` doesn't reach them. */
  sources?: Partial<GatewayDomains>
}

const SELF: UserRecord = { id: 'me', username: 'Me#0001', displayName: 'Me' }

/** Every domain's real slice, connected and signed in as "me". The test plays the server. */
export function playDomains(initial: Played = {}, { sources, ...options }: PlayOptions = {}) {
  const send = vi.fn((_frame: ClientFrame) => true)
  const channel = { ...createGatewayChannel(), send, isLive: () => true, selfIdRef: { current: SELF.id } }
  const { apis, syncs } = renderHook(() =>
    useGatewaySyncs(channel, { serverUrl: 'wss://chat.example', isFocused: () => true, ...options }),
  ).result.current

  const played = createStore(initial)
  const real: GatewayDomains = { ...apis, connection: constant(CONNECTED), ...sources }
  const overlaid = (name: Name, source: Source<object>) =>
    derived([source, played], () => ({ ...source.get(), ...played.get()[name] }))
  const domains = { ...real }
  for (const name of Object.keys(real) as Name[]) Object.assign(domains, { [name]: overlaid(name, real[name]) })

  const hear = (...frames: ServerFrame[]) =>
    act(() => {
      for (const frame of frames) for (const handle of syncs.handlers) handle(frame)
    })
  /** Returns the frames sent since the last call. */
  const takeSent = () => send.mock.calls.splice(0).flat()
  hear({ type: 'auth-ok', self: SELF, features: domains.connection.get().features })
  takeSent()

  return {
    domains,
    hear,
    takeSent,
    /** Replaces what is played for the named domains. */
    play: (changes: Played) => act(() => played.update((held) => ({ ...held, ...changes }))),
    wrapper: ({ children }: { children: ReactNode }) => <GatewayProvider value={domains}>{children}</GatewayProvider>,
  }
}
