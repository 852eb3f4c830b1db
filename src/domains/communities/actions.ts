// The requests that also change what the slice holds.
import { lockoutAnswerExpired } from '../../../shared/communities/invite-refusals.ts'
import type { CommunityKind } from '../../../shared/communities/kinds.ts'
import type { ChannelRef, ClientFrame, SendExtra } from '../../../shared/frames/index.ts'
import type { Send } from '../../ground/gateway/slice.ts'
import { patched, withKey, without } from '../../ground/state/records.ts'
import { askForRoster } from './membership.ts'
import { communityRequests } from './requests.ts'
import { withRoster } from './roster-wait.ts'
import type { Communities, Roster } from './types.ts'

export const communityActions = (slice: Communities, send: Send) => ({
  ...communityRequests(send),
  ...joiningActions(slice, send),
  ...listActions(slice, send),
  ...threadActions(slice),
  ...voiceActions(slice, send),
  /** For drafts: returns the frame with the record's values as own changes will leave them. */
  expected: <Frame extends ClientFrame>(frame: Frame): Frame => slice.options().expected?.(frame) ?? frame,
  withdraw: (frame: ClientFrame) => slice.options().withdraw?.(frame),
  claimCommunityError: slice.outcomes.claimCommunityError,
  watchRefusals: slice.outcomes.watchRefusals,
  withRoster: (communityId: string, use: (roster: Roster | undefined) => void) => withRoster(slice, communityId, use),
})

export type CommunityActions = ReturnType<typeof communityActions>

function joiningActions({ records, asks, outcomes, now }: Communities, send: Send) {
  function askForPreview(code: string) {
    asks.peeks.note(code)
    send({ type: 'community-invite-peek', code })
  }

  return {
    createCommunity(name?: string, kind?: CommunityKind) {
      outcomes.awaitCreate(send({ type: 'community-create', name, kind }), kind)
    },
    acceptCommunityInvite(code: string) {
      outcomes.awaitJoin(records.get().inviteInfoByCode[code]?.communityId)
      send({ type: 'community-invite-accept', code })
    },
    /** Drops the held preview and asks anew. */
    peekInvite(code: string) {
      records.update((held) => patched(held, { inviteInfoByCode: without(held.inviteInfoByCode, code) }))
      askForPreview(code)
    },
    /** Asks only when there is no preview, or it tells of a lockout that has ended. */
    ensureInvitePreview(code: string) {
      const preview = records.get().inviteInfoByCode[code]
      if ((!preview || lockoutAnswerExpired(preview, now())) && !asks.peeks.isPending(code)) askForPreview(code)
    },
    peekBot(botId: string) {
      records.update((held) => patched(held, { botInfoById: without(held.botInfoById, botId) }))
      send({ type: 'bot-peek-req', botId })
    },
  }
}

/** Both do nothing while the same request is pending. */
const listActions = (slice: Communities, send: Send) => ({
  requestRoster(communityId: string) {
    if (!slice.asks.rosters.isPending(communityId)) askForRoster(slice, communityId)
  },
  requestCommunityOverrides(communityId: string) {
    const { records, asks, monotonic } = slice
    if (asks.overrides.isPending(communityId)) return
    asks.overrides.note(communityId)
    records.update((held) =>
      patched(held, { communityOverridesAskedAt: withKey(held.communityOverridesAskedAt, communityId, monotonic()) }),
    )
    send({ type: 'community-overrides-req', communityId })
  },
})

function threadActions(slice: Communities) {
  const { paging, pending, reading, openHistory } = slice.chat
  const inChannel =
    <Args extends unknown[]>(act: (channelId: string, ...args: Args) => void) =>
    (communityId: string, channelId: string, ...args: Args) => {
      slice.homes.set(channelId, communityId)
      act(channelId, ...args)
    }

  return {
    sendChannelMessage: (communityId: string, channelId: string, body: string, extra?: SendExtra) =>
      pending.enqueue({ toUserId: channelId, communityId, body, extra }),
    retryPendingChannelSend: pending.retry,
    discardPendingChannelSend: pending.discard,

    requestChannelHistory: inChannel(openHistory),
    loadOlderChannelHistory: inChannel(paging.loadOlderHistory),
    loadNewerChannelHistory: inChannel(paging.loadNewerHistory),
    jumpToChannelMessage: inChannel(paging.jumpToMessage),
    returnChannelToPresent: inChannel(paging.returnToPresent),
    cancelChannelJump: paging.cancelJump,
    landOnChannelMessage: paging.landOnMessage,
    clearChannelJumpTarget: paging.clearJumpTarget,

    /** Clears the counts on this device; `sendChannelRead` tells the server. */
    markChannelRead: reading.markRead,
    sendChannelRead: inChannel(reading.sendRead),
    setActiveChannel(active: ChannelRef | null) {
      reading.setActive(active?.channelId ?? null)
      if (!active) return
      slice.homes.set(active.channelId, active.communityId)
      if (slice.asks.staleRosters.has(active.communityId)) askForRoster(slice, active.communityId)
    },
  }
}

const voiceActions = ({ voice }: Communities, send: Send) => ({
  /** Announced again after every reconnect, until `sendVoiceLeave`. */
  sendVoiceJoin(communityId: string, channelId: string) {
    voice.set({ communityId, channelId })
    send({ type: 'voice-join', communityId, channelId })
  },
  sendVoiceLeave(communityId: string, channelId: string) {
    voice.update((joined) => (joined?.channelId === channelId ? null : joined))
    send({ type: 'voice-leave', communityId, channelId })
  },
})
