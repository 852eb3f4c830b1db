// The roles pane over the real slices, with a server that answers only reads. The address picks the community.
import '../../../src/ground/design/index.css'
import { StrictMode, useEffect } from 'react'
import { createRoot } from 'react-dom/client'
import { everyoneRole, memberOf, roleOf } from '../../../shared/communities/test-records.ts'
import type { ClientFrame, CommunityRecord, ServerFrame } from '../../../shared/frames/index.ts'
import { ALL_PERMS, PERM } from '../../../shared/permissions.ts'
import { GatewayProvider } from '../../../src/app/contexts.tsx'
import { useGatewaySyncs } from '../../../src/app/syncs.ts'
import { createGatewayChannel } from '../../../src/ground/gateway/channel.ts'
import { CONNECTED } from '../../../src/ground/gateway/test-connected.ts'
import { constant } from '../../../src/ground/state/source.ts'
import { CREW, MEMBERS, YARD, YardRoles } from '../../../src/screens/community-settings/roles/test-yard.tsx'

/**
 * The role scenes look for a button that starts with exactly 64 W's, so this length and that
 * pattern have to change together.
 */
const NAMES = ['W'.repeat(64), 'عبد الرحمن بن محمد بن خلدون الحضرمي صاحب المقدمة وكتاب العبر', '林小明的值班小组']
/**
 * Goes round the three names: 4 % 3 = 1 gives the Arabic one.
 */
const nameAt = (at: number) => NAMES[at % NAMES.length] ?? ''

const SECTIONS: Record<string, CommunityRecord> = {
  member: { ...YARD, disabledFeatures: ['reactions'] },
  empty: { ...YARD, ownerId: 'me', roles: [everyoneRole()], channels: [] },
  awkward: {
    ...YARD,
    kind: 'company',
    ownerId: 'me',
    myPerms: { community: ALL_PERMS, channels: {} },
    channels: YARD.channels.map((channel, at) => ({ ...channel, name: nameAt(at) })),
    roles: [
      everyoneRole(),
      { ...CREW, name: nameAt(0), rank: 300, permissions: ALL_PERMS },
      ...Array.from({ length: 200 }, (_, at) => ({ ...roleOf(`r${at}`, at + 1, at << 5), name: nameAt(at) })),
    ],
  },
}
const section = location.hash.slice(1)
/**
 * An absent or unlisted section falls back to the plain YARD instead of failing.
 */
const community = SECTIONS[section] ?? YARD
/**
 * Only the awkward section gets the 200 extra members. The first seven of them, u0 to u6, hold the
 * crew role.
 */
const crowd = Array.from({ length: section === 'awkward' ? 200 : 0 }, (_, at) =>
  memberOf(nameAt(at), { userId: `u${at}`, roleIds: at < 7 ? ['crew'] : [] }),
)
/**
 * Both fields are sets of permission bits, joined with |. Everyone loses VIEW here, while crew is
 * allowed VIEW and POST but denied ADD_REACTIONS.
 */
const BRIDGE = [
  { roleId: 'everyone', allow: 0, deny: PERM.VIEW },
  { roleId: 'crew', allow: PERM.VIEW | PERM.POST, deny: PERM.ADD_REACTIONS },
]

/**
 * A frame type without an entry gets no reply at all, neither success nor error, so a change made
 * in the pane stays unanswered.
 */
const ANSWERS: Partial<Record<ClientFrame['type'], ServerFrame>> = {
  'community-roster-req': { type: 'community-roster', communityId: 'yard', members: [...MEMBERS, ...crowd] },
  'community-overrides-req': {
    type: 'community-overrides',
    communityId: 'yard',
    channels: YARD.channels.map(({ id }) => ({ channelId: id, overrides: id === 'bridge' ? BRIDGE : [] })),
  },
}

/**
 * Does nothing until the effect in Gallery replaces it. send looks the variable up when the answer
 * is due, so it reaches the function set last.
 */
let hear = (_frame: ServerFrame) => {}
function send({ type }: ClientFrame) {
  const answer = ANSWERS[type]
  // The timeout delivers the answer after send has returned, as a network would, and not in the
  // middle of the caller's work.
  if (answer) setTimeout(() => hear(answer))
  return true
}
/**
 * The spread comes first so that the members after it replace those of the created channel. The id
 * me is also the ownerId of the empty and awkward sections, which makes the viewer their owner.
 */
const channel = { ...createGatewayChannel(), send, isLive: () => true, selfIdRef: { current: 'me' } }
const connection = constant(CONNECTED)

function Gallery() {
  const { apis, syncs } = useGatewaySyncs(channel, { serverUrl: 'wss://chat.example', isFocused: () => true })
  // hear has to be set before the community list goes through it, or the list would be lost. Each
  // frame is offered to every handler. StrictMode can run this effect twice in development, and
  // the list is then simply delivered again.
  useEffect(() => {
    hear = (frame) => {
      for (const handle of syncs.handlers) handle(frame)
    }
    hear({ type: 'community-list', communities: [community] })
  }, [syncs])
  return (
    <GatewayProvider value={{ ...apis, connection }}>
      <main
        style={{ height: '100vh', overflowY: 'auto', marginLeft: 208, padding: '0 24px', background: 'var(--sheet)' }}
      >
        <YardRoles />
      </main>
    </GatewayProvider>
  )
}

const root = document.getElementById('root')
if (!root) throw new Error('The page has no root')
createRoot(root).render(
  <StrictMode>
    <Gallery />
  </StrictMode>,
)
