// Binds one channel to the slices of communities and commands.
import { useMemo } from 'react'
import type { CommunityRecord, SendExtra } from '../../../../shared/frames/index.ts'
import { CommandsContext, slashEntriesForChannel, useCommandsApi } from '../../../domains/commands/index.ts'
import { type CommunitiesApi, CommunitiesContext, useCommunitiesApi } from '../../../domains/communities/index.ts'
import { restoreIntoEmptyDraft } from '../../../domains/drafts/index.ts'
import { useConnectionApi } from '../../../ground/gateway/connection-context.ts'
import { useDomain } from '../../../ground/gateway/slice.ts'
import { useConfirm } from '../../../ground/ui/feedback/index.ts'
import type { SlashHost } from '../../../widgets/composer/index.ts'
import type { MessageSender, RowActions } from '../../../widgets/messages/index.ts'
import { useProfileViewer } from '../../../widgets/people/index.ts'
import { DISCARD_FAILED_SEND } from '../../../widgets/thread/index.ts'

/**
 * One shared empty value per shape. A literal written inside a selector would be a new object on
 * every call, so a channel with no entry would look changed to whatever compares by reference.
 */
const NONE = [] as const
const NOBODY = {}

/**
 * Looks up one channel in maps keyed by channel id and fills the gaps. A missing channelHasMore
 * entry gives hasMore false and historyLoaded false, while a stored false gives hasMore false and
 * historyLoaded true, so "no older messages" and "not loaded yet" stay apart. Pins and landOnId
 * have no default and stay undefined.
 */
const threadOf = (id: string, api: CommunitiesApi) => ({
  messages: api.channelMessages[id] ?? NONE,
  hasMore: api.channelHasMore[id] ?? false,
  hasMoreNewer: api.channelHasMoreNewer[id] ?? false,
  historyLoaded: id in api.channelHasMore,
  pendingSends: api.pendingChannelSends[id] ?? NONE,
  typing: api.channelTyping[id] ?? NOBODY,
  reads: api.channelReads[id] ?? NOBODY,
  pins: api.channelPins[id],
  landOnId: api.channelJumpTarget[id],
})

/**
 * Joins the communities slice with the private replies kept by the commands domain. The returned
 * object is new on each render, so depend on its fields and not on the whole.
 */
export function useChannelThread(channelId: string) {
  const thread = useCommunitiesApi((api) => threadOf(channelId, api))
  const privateReplies = useCommandsApi((api) => api.privateReplies[channelId] ?? NONE)
  return { ...thread, privateReplies }
}

export type ChannelActions = ReturnType<typeof useChannelActions>

/** Each keeps its identity, so that no row redraws for it. */
export function useChannelActions(communityId: string, channelId: string) {
  const communities = useDomain(CommunitiesContext)
  const commands = useDomain(CommandsContext)
  const canJump = useConnectionApi(({ features }) => features.jumpToMessage)
  const { openProfile } = useProfileViewer()
  const confirm = useConfirm()

  // The whole set of handlers is rebuilt together, and only when a dependency below changes.
  // Adding a value that changes often to that list would give each row new handlers.
  return useMemo(() => {
    // Taken once per build of the memo, so use it for calling methods. Data that moves on, such as
    // the rosters below, is read with a new get() at the time of the click.
    const api = communities.get()
    // The const assertion makes this a pair and not a string array, which lets the spreads below
    // fill exactly the first two parameters.
    const here = [communityId, channelId] as const
    // With satisfies, the rest parameters take their types from RowActions, while the object keeps
    // its own type, in which these four handlers are known to be present.
    const onEveryRow = {
      onEdit: (...edit) => api.editChannelMessage(...here, ...edit),
      onDelete: (messageId) => api.deleteChannelMessage(...here, messageId),
      onReact: (...reaction) => api.reactChannelMessage(...here, ...reaction),
      onPin: (...pin) => api.pinChannelMessage(...here, ...pin),
    } satisfies RowActions
    // Without the jumpToMessage feature the spread adds nothing, so the three jump handlers are
    // absent and not idle functions. A caller can tell from their absence that jumping isn't
    // offered.
    const paging = {
      onLoadOlder: () => api.loadOlderChannelHistory(...here),
      onLoadNewer: () => api.loadNewerChannelHistory(...here),
      ...(canJump && {
        onJumpTo: (messageId: string) => api.jumpToChannelMessage(...here, messageId),
        onCancelJump: () => api.cancelChannelJump(channelId),
        onReturnToPresent: () => api.returnChannelToPresent(...here),
      }),
    }
    return {
      onEveryRow,
      paging,
      onSend: (body: string, extra?: SendExtra) => api.sendChannelMessage(...here, body, extra),
      onTyping: (isTyping: boolean) => api.sendChannelTyping(...here, isTyping),
      onLanded: () => api.clearChannelJumpTarget(channelId),
      onRequestPins: () => api.requestChannelPins(...here),
      onRetryFailedSend: (nonce: string) => api.retryPendingChannelSend(channelId, nonce),
      async onDiscardFailedSend(nonce: string) {
        // Nothing is discarded until the confirmation resolves to a truthy answer. Any other
        // answer leaves the failed send in place.
        if (await confirm(DISCARD_FAILED_SEND)) api.discardPendingChannelSend(channelId, nonce)
      },
      // Takes no channel id, as the ban is for the community.
      onBanAuthor: (userId: string) => api.banCommunityMember(communityId, userId),
      onDismissPrivate: (messageId: string) => commands.get().dismissPrivateReply(channelId, messageId),
      // A row's sender doesn't follow presence; the roster does.
      onOpenProfile: (sender: MessageSender) =>
        openProfile(communities.get().communityRosters[communityId]?.[sender.userId] ?? sender),
    }
  }, [communities, commands, communityId, channelId, canJump, confirm, openProfile])
}

/** Undefined while no bot has commands in the channel. */
export function useSlash({ id: communityId, bots }: CommunityRecord, channelId: string, draftKey: string) {
  const commands = useDomain(CommandsContext)
  // Memoized because entries is a dependency of the host below: a list built on each render would
  // rebuild the host each time too.
  const entries = useMemo(() => slashEntriesForChannel(bots, channelId), [bots, channelId])
  // The shared NONE matters here as well, since recents is a dependency of the host.
  const recents = useCommandsApi((api) => api.commandRecents[channelId] ?? NONE)
  const status = useCommandsApi((api) => api.commandStatus[channelId])

  // The host is rebuilt when its data changes, not just its ids: a new status or recents list
  // gives the composer a new object.
  return useMemo((): SlashHost | undefined => {
    if (entries.length === 0) return undefined
    const api = commands.get()
    return {
      entries,
      recents,
      status,
      onOpen: () => api.requestCommandRecents(communityId, channelId),
      onInvoke: ({ botId, botName, command }, options) =>
        api.invokeCommand({ communityId, channelId, botId, botName, command: command.name, options }),
      onPutBack: (text) => restoreIntoEmptyDraft(draftKey, text),
      onDismissStatus: () => api.dismissCommandStatus(channelId),
    }
  }, [commands, communityId, channelId, draftKey, entries, recents, status])
}
