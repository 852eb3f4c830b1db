import { type Clock, systemClock } from '../../../shared/clock.ts'
import type { OwnBotRecord, ServerFrame } from '../../../shared/frames/index.ts'
import { domainContext, type Send, type Slice, selectorHook, useSlice } from '../../ground/gateway/slice.ts'
import { patched } from '../../ground/state/records.ts'
import { createStore } from '../../ground/state/store.ts'

type Bots = readonly OwnBotRecord[]

interface BotsState {
  /** Null until the list has arrived. */
  bots: Bots | null
  botsFetchedAt: number | null
}

/** The person's own bots. */
export interface BotsApi extends BotsState {
  /** Asks for the list, and again after every reconnect until `releaseBots`. */
  requestBots(): void
  releaseBots(): void
}

const NOT_FETCHED: BotsState = { bots: null, botsFetchedAt: null }

const applyBotUpsert = (bots: Bots, bot: OwnBotRecord): Bots =>
  bots.some(({ id }) => id === bot.id) ? bots.map((held) => (held.id === bot.id ? bot : held)) : [...bots, bot]

const applyBotRemoval = (bots: Bots, botId: string): Bots =>
  bots.some(({ id }) => id === botId) ? bots.filter(({ id }) => id !== botId) : bots

export function createBotSync(options: () => { send: Send }, clock: Clock = systemClock) {
  const state = createStore(NOT_FETCHED)
  const change = (edit: (bots: Bots) => Bots) =>
    state.update((held) => patched(held, { bots: held.bots && edit(held.bots) }))
  let wanted = false

  function requestBots() {
    wanted = true
    options().send({ type: 'bot-list-req' })
  }

  function releaseBots() {
    wanted = false
  }

  return {
    state,
    actions: { requestBots, releaseBots },
    handle(frame: ServerFrame) {
      if (frame.type === 'bot-list') state.set({ bots: frame.bots, botsFetchedAt: clock.now() })
      else if (frame.type === 'bot-upsert') change((bots) => applyBotUpsert(bots, frame.bot))
      else if (frame.type === 'bot-removed') change((bots) => applyBotRemoval(bots, frame.botId))
      else if (frame.type === 'auth-ok' && wanted) requestBots()
    },
    reset() {
      releaseBots()
      state.set(NOT_FETCHED)
    },
  }
}

export const useBotSync = (options: { send: Send }): Slice<BotsApi> => useSlice(options, createBotSync)

export const BotsContext = domainContext<BotsApi>('useBotsApi')
export const useBotsApi = selectorHook(BotsContext)
