import { type Clock, systemClock } from '../../../shared/clock.ts'
import type { CommandArg, CommandRecent, ServerFrame, ServerFrameOf } from '../../../shared/frames/index.ts'
import type { GatewayChannel } from '../../ground/gateway/channel.ts'
import { domainContext, type Slice, selectorHook, useSlice } from '../../ground/gateway/slice.ts'
import { type ByKey, patched, withKey } from '../../ground/state/records.ts'
import { createStore } from '../../ground/state/store.ts'
import { commandFailureLabel, commandSendingLabel, commandTimeoutLabel } from './labels.ts'
import { keepPrivateReplies, type PrivateReplies, privateRepliesAfter } from './private-replies.ts'
import { type CommandStatus, createStatuses } from './statuses.ts'

const LIVE_WAIT_MS = 4000
export const RESULT_TIMEOUT_MS = 10_000
const MAX_DELIVERED_REMEMBERED = 32

interface Invocation {
  communityId: string
  channelId: string
  botId: string
  botName: string
  command: string
  options: CommandArg[]
}

/** After "offline" it is certain that the command wasn't sent. */
export type InvokeOutcome = 'accepted' | 'offline' | 'failed'

/** Each by channel id. */
interface CommandsState {
  commandRecents: ByKey<readonly CommandRecent[]>
  commandStatus: ByKey<CommandStatus>
  privateReplies: PrivateReplies
}

interface CommandsApi extends CommandsState {
  requestCommandRecents(communityId: string, channelId: string): void
  /** What the person is told stands in `commandStatus`. */
  invokeCommand(invocation: Invocation): Promise<InvokeOutcome>
  dismissCommandStatus(channelId: string): void
  dismissPrivateReply(channelId: string, messageId: string): void
}

type CommandSyncOptions = Pick<GatewayChannel, 'send' | 'awaitLive'>
type Answer = Omit<ServerFrameOf<'command-invoke-result'>, 'type' | 'nonce'>

const EMPTY: CommandsState = { commandRecents: {}, commandStatus: {}, privateReplies: {} }
const OFFLINE: Answer = { error: 'offline' }

export function createCommandSync(options: () => CommandSyncOptions, clock: Clock = systemClock) {
  const state = createStore(EMPTY)
  const change = <Key extends keyof CommandsState>(key: Key, edit: (held: CommandsState[Key]) => CommandsState[Key]) =>
    state.update((held) => patched(held, { [key]: edit(held[key]) }))
  const statuses = createStatuses(clock, (edit) => change('commandStatus', edit))
  const waiters = new Map<string, (answer: Answer) => void>()
  /** Accepted invocations by interaction id, oldest first: a timeout doesn't name its bot. */
  const delivered = new Map<string, Invocation>()
  let epoch = 0

  const ask = (nonce: string, { botName: _, ...fields }: Invocation) =>
    new Promise<Answer>((resolve) => {
      const cancel = clock.after(RESULT_TIMEOUT_MS, () => answer({ error: 'no-reply' }))
      function answer(result: Answer) {
        cancel()
        waiters.delete(nonce)
        resolve(result)
      }
      waiters.set(nonce, answer)
      if (!options().send({ type: 'command-invoke', nonce, ...fields })) answer(OFFLINE)
    })

  function remember(interactionId: string, invocation: Invocation) {
    delivered.set(interactionId, invocation)
    for (const oldest of [...delivered.keys()].slice(0, -MAX_DELIVERED_REMEMBERED)) delivered.delete(oldest)
  }

  async function invokeCommand(invocation: Invocation): Promise<InvokeOutcome> {
    const { channelId, botName, command } = invocation
    const startedIn = epoch
    const key = clock.now().toString(36) + Math.random().toString(36).slice(2, 10)
    statuses.set(channelId, { tone: 'sending', text: commandSendingLabel(botName, command), key })

    const isLive = await options().awaitLive(LIVE_WAIT_MS)
    if (epoch !== startedIn) return 'failed'
    const { interactionId, error, detail } = isLive ? await ask(key, invocation) : OFFLINE
    if (epoch !== startedIn) return 'failed'

    if (error || !interactionId) {
      const text = commandFailureLabel(error ?? 'no-reply', botName, command, detail)
      statuses.set(channelId, { tone: 'error', text, key })
      return error === 'offline' ? 'offline' : 'failed'
    }
    remember(interactionId, invocation)
    statuses.clear(channelId, key)
    return 'accepted'
  }

  function timedOut(frame: ServerFrameOf<'command-timeout'>) {
    const { botName = 'The bot', command = frame.command } = delivered.get(frame.interactionId) ?? {}
    delivered.delete(frame.interactionId)
    const text = commandTimeoutLabel(botName, command)
    statuses.set(frame.channelId, { tone: 'error', text, key: frame.interactionId })
  }

  function handle(frame: ServerFrame) {
    switch (frame.type) {
      case 'command-invoke-result':
        return waiters.get(frame.nonce)?.(frame)
      case 'command-timeout':
        return timedOut(frame)
      case 'command-recents':
        return change('commandRecents', (all) => withKey(all, frame.channelId, frame.recents))
      default:
        return change('privateReplies', (replies) => privateRepliesAfter(replies, frame))
    }
  }

  function reset() {
    epoch++
    for (const answer of [...waiters.values()]) answer(OFFLINE)
    delivered.clear()
    statuses.stopTimers()
    state.set(EMPTY)
  }

  const actions: Omit<CommandsApi, keyof CommandsState> = {
    invokeCommand,
    requestCommandRecents: (communityId, channelId) =>
      void options().send({ type: 'command-recents-req', communityId, channelId }),
    dismissCommandStatus: (channelId) => statuses.clear(channelId),
    dismissPrivateReply: (channelId, messageId) =>
      change('privateReplies', (replies) =>
        keepPrivateReplies(replies, (reply) => reply.channelId !== channelId || reply.id !== messageId),
      ),
  }

  return { state, actions, handle, reset, start: () => statuses.stopTimers }
}

export const useCommandSync = (options: CommandSyncOptions): Slice<CommandsApi> => useSlice(options, createCommandSync)

export const CommandsContext = domainContext<CommandsApi>('useCommandsApi')
export const useCommandsApi = selectorHook(CommandsContext)
