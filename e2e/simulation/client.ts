// One start of the program without its screens: the real connection and slices, composed as the page's root does.
import type { Clock } from '../../shared/clock.ts'
import type { ClientFrame, ServerFrame, ServerFrameOf, UserRecord } from '../../shared/frames/index.ts'
import type { OutboxEntry } from '../../shared/outbox.ts'
import { JOIN_TOKEN } from '../../shared/server.ts'
import { fanOut } from '../../src/app/fan-out.ts'
import { createEventSync } from '../../src/domains/calendar/sync.ts'
import { createCommunitySync } from '../../src/domains/communities/community-sync.ts'
import { createConversationSync } from '../../src/domains/conversations/conversation-sync.ts'
import type { MuteSink } from '../../src/domains/conversations/types.ts'
import { createDmSync } from '../../src/domains/dms/dm-sync.ts'
import { createFriendSync } from '../../src/domains/friends/friend-sync.ts'
import { createGroupSync } from '../../src/domains/groups/group-sync.ts'
import { createImageUploads } from '../../src/domains/media/files/image-uploads.ts'
import { heldDm, heldGroup, isLoaded } from '../../src/domains/navigation/loaded.ts'
import { createTimeSync } from '../../src/domains/time/sync.ts'
import { createWorkLocationSync } from '../../src/domains/time/work-locations/sync.ts'
import type { Messages } from '../../src/ground/chat/history.ts'
import { createGatewayChannel } from '../../src/ground/gateway/channel.ts'
import { createGatewayConnection } from '../../src/ground/gateway/connection.ts'
import type { ConnectionHost } from '../../src/ground/gateway/connection-host.ts'
import { EPHEMERAL_TYPES, fateOf } from '../../src/ground/gateway/frame-fates.ts'
import type { Send } from '../../src/ground/gateway/slice.ts'
import type { OpenSocket } from '../../src/ground/gateway/socket.ts'
import { actionsIn, heldBy, isGroup } from './conversations.ts'

interface ClientOptions {
  clock: Clock
  random(): number
  openSocket: OpenSocket
  /** What outlives a start. */
  disk: { token: string; outbox: string }
  notices: Notices
  muteSink?: MuteSink
  onSelf?(self: UserRecord): void
  onSend?(frame: ClientFrame): void
}

export type EditRefusal = ServerFrameOf<'message-edit-rejected'>

/** What the person is told of what they did. */
export interface Notices {
  onOutboxDrop(entries: readonly OutboxEntry[]): void
  /** The message's edit box opens again with the refused words. */
  onEditRefused?(refusal: EditRefusal): void
  onUnconfirmed?(what: string): void
  onCommunityError?(error: string): void
  onChangeUnsent?(waits: boolean): void
}

export type Client = ReturnType<typeof startClient>

/**
 * Builds the slices, hands them to the connection through one host and starts the first epoch
 * before returning. Calling it again with the same disk object is a restart: the session token and
 * the outbox carry over, while the slices are built anew.
 */
export function startClient(options: ClientOptions) {
  const { disk, notices, clock } = options
  // Shared and mutable: the caller gets this same object and may change the focus in it, which
  // counts for read marks at the next draw.
  const view = { openId: null as string | null, focused: true }
  const channel = createGatewayChannel()
  const send: Send = (frame) => {
    // Told before the channel is tried, so a frame that couldn't be written is reported too.
    options.onSend?.(frame)
    const written = channel.send(frame)
    // A dead channel isn't enough for a notice: the frame's fate must ask for telling as well. The
    // notice then carries false for the EPHEMERAL_TYPES and true for other frames.
    if (!written && !channel.isLive() && fateOf(frame).isTold)
      notices.onChangeUnsent?.(!EPHEMERAL_TYPES.has(frame.type))
    return written
  }
  // Comes first because the other slices are given its friendsRef and blockedIdsRef.
  const friends = createFriendSync(() => ({ ...channel, ...notices, send }), clock)
  const { friendsRef, blockedIdsRef } = friends
  // Here withdraw is the bare channel's send, so taking something back passes by both onSend and
  // the unsent notice above.
  const given = {
    ...channel,
    ...notices,
    send,
    withdraw: channel.send,
    friendsRef,
    blockedIdsRef,
    isFocused: () => view.focused,
  }
  const dms = createDmSync(() => given, options)
  const groups = createGroupSync(() => given, options)
  const chats = { dms, groups }
  const communities = createCommunitySync(() => given, options)
  const conversations = createConversationSync(() => ({ ...given, muteSink: options.muteSink }))
  const company = [
    createEventSync(() => given),
    createTimeSync(() => ({ ...given, clock, withRoster: (_communityId, use) => use(undefined) })),
    createWorkLocationSync(() => given),
  ]
  // Shaped as a slice so that refusals reach it through fanOut with the rest of the frames. It
  // holds no state, so a reset has nothing to clear.
  const editBoxes = {
    handle(frame: ServerFrame) {
      if (frame.type === 'message-edit-rejected') notices.onEditRefused?.(frame)
    },
    reset() {},
  }
  const slices = [friends, dms, groups, communities, conversations, editBoxes, ...company]

  const host: ConnectionHost = {
    signedIn: true,
    onAuth(self, reason) {
      if (!self) throw new Error(`signed out: ${reason}`)
      options.onSelf?.(self)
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
        // Going through text gives each start its own copies of the entries, so an old client and
        // its successor share no objects. The text must be valid JSON from the beginning, '[]' for
        // an empty outbox.
        load: async () => JSON.parse(disk.outbox),
        save(entries) {
          disk.outbox = JSON.stringify(entries)
        },
      },
      onOutboxDrop: notices.onOutboxDrop,
    },
    syncs: {
      ...fanOut(slices),
      secretCapabilities: () => ({ secretChats: false, secretV2: false, secretText: false }),
    },
    onUnconfirmed: notices.onUnconfirmed,
  }
  const connection = createGatewayConnection(channel, () => host, options)
  const timerStops = [dms.start(), groups.start(), communities.start()]
  connection.startEpoch('ws://simulated')

  // What the last draw found being read. Messages are compared by identity, so new ones are
  // noticed when the slice replaces the array, not when it changes it in place.
  let drawn: { reading: string | null; messages?: Messages } = { reading: null }

  function show(convoId: string | null) {
    view.openId = convoId
    // Both slices are set each time, so at most one has an active conversation. For 'g1' the
    // direct messages get null and the groups get 'g1'.
    dms.actions.setActiveConversation(convoId && !isGroup(convoId) ? convoId : null)
    groups.actions.setActiveGroup(convoId && isGroup(convoId) ? convoId : null)
  }

  function isOpenLoaded() {
    const { openId } = view
    if (openId === null) return false
    return isLoaded(
      isGroup(openId)
        ? heldGroup({ ...groups.state.get(), ...groups.actions }, openId)
        : heldDm({ ...dms.state.get(), ...dms.actions }, openId),
    )
  }

  /** What the effects of the read syncs do after a draw, and like them only when their inputs have changed. */
  function draw() {
    // An open group can disappear from the state between two draws. Closing it first keeps the
    // lines below from marking a group that is gone.
    if (view.openId && isGroup(view.openId) && !groups.state.get().groups[view.openId]) show(null)
    // Losing the focus makes this null, which also clears drawn. When the focus returns to a
    // loaded 'u2' with the same messages, both comparisons below differ again, so markRead and
    // sendRead run once more.
    const reading = view.focused && isOpenLoaded() ? view.openId : null
    const messages = reading ? heldBy(chats).messages[reading] : undefined
    const newest = messages?.at(-1)
    if (reading && reading !== drawn.reading) actionsIn(chats, reading).markRead()
    if (reading && newest && messages !== drawn.messages) actionsIn(chats, reading).sendRead(newest.ts)
    drawn = { reading, messages }
  }

  return {
    channel,
    send,
    friends,
    ...chats,
    communities,
    conversations,
    pictures: createImageUploads(send, clock).actions,
    view,
    draw,
    open(convoId: string | null) {
      // Requested before the conversation is shown. The draw below marks what is loaded by now,
      // and what arrives afterwards waits for a later draw.
      if (convoId) actionsIn(chats, convoId).loadNewest()
      show(convoId)
      draw()
    },
    stop() {
      connection.stop()
      for (const stop of timerStops) stop()
    },
  }
}
