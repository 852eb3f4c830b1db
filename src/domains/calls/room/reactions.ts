/*
 * Holds the emoji bubbles and raised hands of a call in one store, and sends the person's own
 * through whichever mesh is current. Bubbles come in through onReaction and go when their time is
 * up or newer ones push them out. Toggling our own hand sets only selfHandUp and sends a frame;
 * raisedHands follows what is reported through onHand. When a member changes id, removeRaisedHand
 * has to run before the new id repeats its hand, or the repeat would sound as a new one.
 */
import type { Clock } from '../../../../shared/clock.ts'
import { type Source, withActions } from '../../../ground/state/source.ts'
import { createStore } from '../../../ground/state/store.ts'
import type { MeshConnection } from '../mesh/index.ts'

interface ReactionBubble {
  key: number
  name: string
  emoji: string
  lane: number
}

interface ReactionsState {
  reactions: readonly ReactionBubble[]
  /** Peer ids, as the relay reported them. */
  raisedHands: ReadonlySet<string>
  selfHandUp: boolean
}

export interface ReactionsApi extends ReactionsState {
  react(emoji: string): void
  toggleHand(): void
}

const MAX_BUBBLES = 8
const BUBBLE_LIFE_MS = 4000
const EMPTY: ReactionsState = { reactions: [], raisedHands: new Set(), selfHandUp: false }

/**
 * Tries lanes upwards from 0 until one is unused: with 0, 1 and 3 taken it returns 2. It ends
 * because n bubbles can block at most n lanes.
 */
function freeLane(bubbles: readonly ReactionBubble[], lane = 0): number {
  return bubbles.some((bubble) => bubble.lane === lane) ? freeLane(bubbles, lane + 1) : lane
}

export function createReactions(mesh: () => MeshConnection | null, clock: Clock, onHandRaised: () => void) {
  const store = createStore(EMPTY)
  const change = (changes: Partial<ReactionsState>) => store.update((state) => ({ ...state, ...changes }))
  const timers = new Set<() => void>()
  /** Members who reconnected with their hand up: their repeating it is no news. */
  const expectedHands = new Set<string>()
  let lastKey = 0

  /** Returns whether that changed anything. */
  function setHand(id: string, up: boolean): boolean {
    // Copied because the set may be the one inside EMPTY, which each reset puts back; changing it
    // in place would leave hands up in an emptied room.
    const raisedHands = new Set(store.get().raisedHands)
    if (raisedHands.has(id) === up) return false
    raisedHands[up ? 'add' : 'delete'](id)
    change({ raisedHands })
    return true
  }

  const api: Source<ReactionsApi> = withActions(store, {
    react: (emoji: string) => void mesh()?.sendReaction(emoji),
    toggleHand() {
      const selfHandUp = !store.get().selfHandUp
      change({ selfHandUp })
      mesh()?.sendHand(selfHandUp)
    },
  })

  return {
    api,
    onReaction(name: string, emoji: string) {
      const { reactions } = store.get()
      // The lane is chosen before the list is trimmed. With lanes 0 to 7 taken the ninth bubble
      // gets lane 8, then the oldest is cut and 1 to 8 remain.
      const bubble = { key: ++lastKey, name, emoji, lane: freeLane(reactions) }
      change({ reactions: [...reactions, bubble].slice(-MAX_BUBBLES) })
      const cancel = clock.after(BUBBLE_LIFE_MS, () => {
        timers.delete(cancel)
        // Compared by identity, so nothing else is removed if this bubble was already pushed out.
        change({ reactions: store.get().reactions.filter((shown) => shown !== bubble) })
      })
      timers.add(cancel)
    },
    onHand(id: string, up: boolean) {
      // Taken out whatever the frame says, so an expectation silences one report at most.
      const wasExpected = expectedHands.delete(id)
      if (setHand(id, up) && up && !wasExpected) onHandRaised()
    },
    removeRaisedHand(id: string, successorId?: string) {
      // A successor is expected only if the hand really was up. The same id may be passed twice,
      // for someone who stays but has to repeat it.
      if (setHand(id, false) && successorId) expectedHands.add(successorId)
    },
    /** The relay remembers no hands, so newcomers and the room after a reconnect must be told. */
    repeatOwnHand() {
      if (store.get().selfHandUp) mesh()?.sendHand(true)
    },
    reset() {
      // A timer left running would write to the store after it was emptied. lastKey keeps rising,
      // so keys are not reused.
      for (const cancel of timers) cancel()
      timers.clear()
      expectedHands.clear()
      store.set(EMPTY)
    },
  }
}
