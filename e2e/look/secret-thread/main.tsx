// A secret thread and a friend's safety number in their states. The address picks one: index.html#changed
import '../../../src/ground/design/index.css'
import { createRoot } from 'react-dom/client'
import { newMessageUuid } from '../../../shared/secret/ids.ts'
import type { RosterPin } from '../../../shared/secret/pins/types.ts'
import { GatewayProvider } from '../../../src/app/contexts.tsx'
import { useGatewaySyncs } from '../../../src/app/syncs.ts'
import { KIT_PIN, ME, openThread, said } from '../../../src/domains/secret/dms/test-threads.ts'
import type { SecretSyncController } from '../../../src/domains/secret/index.ts'
import { controllerSlice } from '../../../src/domains/secret/sync.ts'
import { createGatewayChannel } from '../../../src/ground/gateway/channel.ts'
import { CONNECTED } from '../../../src/ground/gateway/test-connected.ts'
import { constant, derived } from '../../../src/ground/state/source.ts'
import { SecretThreadHost } from '../../../src/screens/chats/secret/SecretThreadHost.tsx'
import { SecretContactRow } from '../../../src/screens/secret/index.ts'

const LONG_NAME = 'Maximiliana Wolfeschlegelsteinhausen-Bergerdorff von Hohenzoller'
const SECTIONS: Record<string, [name: string, pin: RosterPin | null]> = {
  talk: ['Kit', KIT_PIN],
  changed: [LONG_NAME, { ...KIT_PIN, pendingChange: { fromAikPub: '', linked: false, wasVerified: false, at: 1 } }],
  tampered: ['عبد الرحمن بن خالد', { ...KIT_PIN, tampered: { reason: 'rollback', at: 1 } }],
  empty: ['李明', null],
}

const section = location.hash.slice(1)
const [displayName = '', pin = null] = SECTIONS[section] ?? []
const uuid = newMessageUuid()
const rows = [
  said('a', 'Where did you leave the spare key?', { by: ME, uuid }),
  said('b', 'Under the third flowerpot.', { replyTo: { fromUserId: 'me', uuid } }),
  said('c', '', { kind: 'control', allowForwardOut: true }),
  { ...said('d', 'Never shown'), fromUserId: 'me' },
  { ...said('e', 'The code is 4471.', { forwardedFrom: 'Noor' }), editedAt: 1 },
]

const me = await openThread()
me.pin(pin)
await me.controller.send('kit', 'Found it, thank you.')
const clientNonce = me.controller.state.pending[0]?.clientNonce
await me.hear({ type: 'dm-rejected', toUserId: 'kit', clientNonce, reason: 'throttled' })

const verbs: Partial<SecretSyncController> = { fetchContact: async () => true, safetyQr: async () => 'x'.repeat(140) }
const channel = createGatewayChannel()
const act = () => {}
const played = {
  secret: derived([me.sync], () => ({ state: me.sync.get(), controller: verbs as SecretSyncController })),
  secretDms: controllerSlice(me.controller).api,
  connection: constant(CONNECTED),
}
const friend = { userId: 'kit', username: 'Kit#0001', displayName, status: 'online' } as const

function Gallery() {
  const { apis } = useGatewaySyncs(channel, { serverUrl: null, isFocused: () => true })
  return (
    <GatewayProvider value={{ ...apis, ...played }}>
      <main data-section={section} style={{ display: 'grid', grid: '100vh / 320px minmax(0, 1fr)' }}>
        <div style={{ padding: 24, font: 'var(--type-note)' }}>
          <SecretContactRow userId="kit" name={displayName} />
        </div>
        <div className="sheet" style={{ display: 'flex', container: 'main / inline-size' }}>
          <SecretThreadHost friend={friend} selfId="me" onCall={act} onClose={act} />
        </div>
      </main>
    </GatewayProvider>
  )
}

me.controller.subscribe(() => me.thread().loading && queueMicrotask(() => void me.page(pin ? rows : [])))
createRoot(document.getElementById('root') ?? document.body).render(<Gallery />)
