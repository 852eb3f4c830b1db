import type { ReactNode } from 'react'
import { vi } from 'vitest'
import type { ServerFrameOf } from '../../../shared/frames/index.ts'
import { type ConnectionApi, ConnectionContext } from '../../ground/gateway/connection-context.ts'
import { createStore, type Store, useStore } from '../../ground/state/store.ts'
import { DmsContext } from '../dms/index.ts'
import { testDms } from '../dms/test-dms.ts'
import { FriendsContext } from './context.ts'
import { createFriendSync } from './friend-sync.ts'

const CONNECTED: ConnectionApi = {
  authed: true,
  presenceLive: true,
  features: {},
  updateRequired: null,
  getIceServers: () => [],
  getSessionId: () => null,
}

interface DomainsProps {
  connection: Store<ConnectionApi>
  friends: ReturnType<typeof createFriendSync>
  dms: ReturnType<typeof testDms>
  children: ReactNode
}

const Domains = ({ connection, friends, dms, children }: DomainsProps) => (
  <ConnectionContext value={useStore(connection)}>
    <FriendsContext value={{ ...useStore(friends.state), ...friends.actions }}>
      <DmsContext value={{ ...useStore(dms.state), ...dms.actions }}>{children}</DmsContext>
    </FriendsContext>
  </ConnectionContext>
)

/** The real slices of friends and direct messages under a screen; the test plays the server. */
export function testFriends() {
  const dms = testDms()
  const friends = createFriendSync(() => ({ send: vi.fn() }), dms.clock)
  const connection = createStore(CONNECTED)

  return {
    wrapper: ({ children }: { children: ReactNode }) => <Domains {...{ connection, friends, dms }}>{children}</Domains>,
    dms,
    refuse: (error: string) => friends.handle({ type: 'friend-error', error }),
    list: (lists: Partial<ServerFrameOf<'friend-list'>>) =>
      friends.handle({ type: 'friend-list', friends: [], incoming: [], outgoing: [], ...lists }),
    losePresence: () => connection.set({ ...CONNECTED, presenceLive: false }),
  }
}
