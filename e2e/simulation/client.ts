// One start of the program without its screens: the real connection and slices, composed as the page's root does.
import type { Clock } from '../../shared/clock.ts'
import type { OutboxEntry } from '../../shared/outbox.ts'
import { JOIN_TOKEN } from '../../shared/server.ts'
import { createConversationSync } from '../../src/domains/conversations/conversation-sync.ts'
import { createDmSync } from '../../src/domains/dms/dm-sync.ts'
import { createFriendSync } from '../../src/domains/friends/friend-sync.ts'
import type { Messages } from '../../src/ground/chat/history.ts'
import { createGatewayChannel } from '../../src/ground/gateway/channel.ts'
import { createGatewayConnection } from '../../src/ground/gateway/connection.ts'
import type { ConnectionHost } from '../../src/ground/gateway/connection-host.ts'
import type { OpenSocket } from '../../src/ground/gateway/socket.ts'

interface ClientOptions {
  clock: Clock
  random(): number
  openSocket: OpenSocket
  /** What outlives a start. */
  disk: { token: string; outbox: string }
  onOutboxDrop(entries: readonly OutboxEntry[]): void
}

export type Client = ReturnType<typeof startClient>

export function startClient(options: ClientOptions) {
  const { disk, onOutboxDrop } = options
  const view = { openId: null as string | null, focused: true }
  const channel = createGatewayChannel()
  const friends = createFriendSync(() => channel, options.clock)
  const dmOptions = { ...channel, friendsRef: friends.friendsRef, isFocused: () => view.focused }
  const dms = createDmSync(() => dmOptions, options)
  const conversations = createConversationSync(() => channel)
  const slices = [friends, dms, conversations]

  const host: ConnectionHost = {
    signedIn: true,
    onAuth(self, reason) {
      if (!self) throw new Error(`signed out: ${reason}`)
    },
    adapter: {
      platform: 'desktop',
      joinToken: JOIN_TOKEN,
      stunServers: [],
      getSessionToken: async () => disk.token,
      async onSessionToken(token) {
        disk.token = token
        return true
      },
      outbox: {
        load: async () => JSON.parse(disk.outbox),
        save(entries) {
          disk.outbox = JSON.stringify(entries)
        },
      },
      onOutboxDrop,
    },
    syncs: {
      handlers: slices.map(({ handle }) => handle),
      resets: slices.map(({ reset }) => reset),
      restoreOutbox: dms.restoreOutbox,
      outboxDropped: dms.outboxDropped,
      secretCapabilities: () => ({ secretChats: false, secretV2: false, secretText: false }),
    },
  }
  const connection = createGatewayConnection(channel, () => host, options)
  const stopTimers = dms.start()
  connection.startEpoch('ws://simulated')

  let drawn: { reading: string | null; messages?: Messages } = { reading: null }

  /** What the effects of `useDmReadSync` do after a draw, and like them only when their inputs have changed. */
  function draw() {
    const reading = view.focused ? view.openId : null
    const messages = reading ? dms.state.get().dms[reading] : undefined
    const newest = messages?.at(-1)
    if (reading && reading !== drawn.reading) dms.actions.markRead(reading)
    if (reading && newest && messages !== drawn.messages) dms.actions.sendRead(reading, newest.ts)
    drawn = { reading, messages }
  }

  return {
    channel,
    friends,
    dms,
    conversations,
    view,
    draw,
    open(friendId: string | null) {
      view.openId = friendId
      if (friendId) dms.actions.requestHistory(friendId)
      dms.actions.setActiveConversation(friendId)
      draw()
    },
    stop() {
      connection.stop()
      stopTimers()
    },
  }
}
