import { useRef } from 'react'
import type { ServerFrame } from '../../shared/frames/index.ts'
import { type AiEvents, useAiSync } from '../domains/ai/index.ts'
import { type CalendarEvents, useEventSync } from '../domains/calendar/index.ts'
import { type CallEvents, useCallInvites } from '../domains/calls/index.ts'
import { useBotSync, useCommandSync } from '../domains/commands/index.ts'
import { type CommunityEvents, useCommunitySync } from '../domains/communities/index.ts'
import { type MuteSink, useConversationSync } from '../domains/conversations/index.ts'
import { type DmSyncOptions, useDmSync } from '../domains/dms/index.ts'
import { type FriendSyncOptions, useFriendSync } from '../domains/friends/index.ts'
import { type GroupEvents, useGroupSync } from '../domains/groups/index.ts'
import { useSessionSync } from '../domains/logins/index.ts'
import { useLongTextSync } from '../domains/long-text/index.ts'
import { type MediaEvents, type MediaHosts, useDirectSync, useFileSync, useMediaSync } from '../domains/media/index.ts'
import type { ReadPlace } from '../domains/notifications/index.ts'
import { useSearchSync } from '../domains/search/index.ts'
import { desktopSecretDms, useDesktopSecrets, useSecretDmSync, useSecretSync } from '../domains/secret/index.ts'
import { type TimeEvents, useTimeSync, useWorkLocationSync } from '../domains/time/index.ts'
import type { SendLink } from '../ground/chat/pending-sends.ts'
import type { GatewayChannel } from '../ground/gateway/channel.ts'
import type { GatewaySyncs } from '../ground/gateway/connection-host.ts'
import { EPHEMERAL_TYPES, fateOf } from '../ground/gateway/frame-fates.ts'
import type { Send, Slice } from '../ground/gateway/slice.ts'
import { fanOut } from './fan-out.ts'
import { readPlacesIn } from './read-places.ts'

/** What the domains tell the root. Each is read when it is called, so a new callback rebuilds nothing. */
export interface GatewayEvents
  extends Omit<FriendSyncOptions, 'send' | 'isLive' | 'expected'>,
    Partial<CallEvents>,
    GroupEvents,
    CommunityEvents,
    TimeEvents,
    CalendarEvents,
    MediaEvents,
    AiEvents,
    Pick<SendLink, 'onShutOut'> {
  onDirectMessage?: DmSyncOptions['onDirectMessage']
  onDmReadElsewhere?(peerId: string, upToTs: number): void
  /** Only for friends. `text` is empty when the message opened with warnings. */
  onSecretMessage?(peerId: string, name: string, ts: number, text: string): void
  onSecretReadElsewhere?(peerId: string, upToTs: number): void
  /** What has no unread messages, as the server lists it after each sign-in. */
  onReadPlaces?(places: readonly ReadPlace[]): void
}

export interface SyncOptions extends GatewayEvents, MediaHosts {
  serverUrl: string | null
  isFocused(): boolean
  muteSink?: MuteSink
}

export type DomainApis = ReturnType<typeof useGatewaySyncs>['apis']

/** Every domain's slice over one channel. Each slice takes from `given` only the options that it declares. */
export function useGatewaySyncs(channel: GatewayChannel, options: SyncOptions) {
  const send: Send = (frame) => {
    const written = channel.send(frame)
    // On a live connection it waits only for a moment.
    if (!written && !channel.isLive() && fateOf(frame).isTold)
      options.onChangeUnsent?.(!EPHEMERAL_TYPES.has(frame.type))
    return written
  }
  const friends = useFriendSync({ ...channel, ...options, send })
  const quietRef = useRef<ReadonlySet<string>>(new Set())
  const { friendsRef, blockedIdsRef } = friends
  const given = { ...channel, ...options, send, withdraw: channel.send, friendsRef, blockedIdsRef }

  const communities = useCommunitySync(given)

  // Frames and resets reach the slices in this order: friends first, since later ones read its lists.
  const plain = {
    friends,
    calls: useCallInvites(given),
    dms: useDmSync({
      ...given,
      onReadElsewhere: options.onDmReadElsewhere,
      onDirectMessage(message, senderName, mention) {
        const quietAi = message.ai && quietRef.current.has(message.fromUserId)
        if (!quietAi) options.onDirectMessage?.(message, senderName, mention)
      },
    }),
    groups: useGroupSync(given),
    communities,
    events: useEventSync(given),
    files: useFileSync(given),
    media: useMediaSync(given),
    direct: useDirectSync(given),
    conversations: useConversationSync(given),
    sessions: useSessionSync(given),
    bots: useBotSync(given),
    ai: useAiSync({ ...given, quietRef }),
    search: useSearchSync(given),
    commands: useCommandSync(given),
    longText: useLongTextSync(given),
    time: useTimeSync({ ...given, withRoster: communities.api.get().withRoster }),
    workLocations: useWorkLocationSync(given),
  }
  const secret = useSecretSync({ send: channel.send, ...useDesktopSecrets(options.serverUrl) })
  const secretDms = useSecretDmSync({
    ...given,
    ...desktopSecretDms(),
    identity: secret.api,
    onReadElsewhere: options.onSecretReadElsewhere,
    onIncoming(peerId, { ts, body }) {
      const name = friends.friendsRef.current.find((friend) => friend.userId === peerId)?.displayName
      if (name) options.onSecretMessage?.(peerId, name, ts, body)
    },
  })
  const slices = { ...plain, secret, secretDms }

  const secretCapabilities = () => ({
    secretChats: secret.api.get().controller !== null,
    secretV2: secret.api.get().controller?.v2Capable === true,
    secretText: secretDms.api.get().controller !== null,
  })
  const readPlaces = { handle: (frame: ServerFrame) => options.onReadPlaces?.(readPlacesIn(frame)), reset() {} }
  const syncs: GatewaySyncs = { ...fanOut([...Object.values(slices), readPlaces]), secretCapabilities }
  return { apis: apisOf(slices), syncs }
}

const apisOf = <Slices extends Record<string, Slice<unknown>>>(slices: Slices) =>
  Object.fromEntries(Object.entries(slices).map(([key, slice]) => [key, slice.api])) as {
    [Key in keyof Slices]: Slices[Key]['api']
  }
