/*
 * Keeps who is typing in stores that can be subscribed to, and lets a mark lapse when no renewal
 * comes. A mark goes through `set`, which restarts the key's timer before it touches the store.
 * Conversations with several people get one such set of marks each, made on the first call for
 * that conversation, and its changes are copied into one outer store.
 */
import type { Clock } from '../../../shared/clock.ts'
import { type ByKey, withKey } from '../state/records.ts'
import { createStore, type Store } from '../state/store.ts'
import { pruneWhere } from './prune.ts'
import { TYPING_AUTOCLEAR_MS } from './timing.ts'

interface TypingMarks {
  marks: Store<ByKey<boolean>>
  set(key: string, isTyping: boolean): void
  reset(): void
}

const NO_MARKS: ByKey<boolean> = {}

/** Marks clear themselves, because the "stopped" of someone who lost their connection never comes. */
export function createTypingMarks(clock: Clock): TypingMarks {
  const marks = createStore(NO_MARKS)
  const timers = new Map<string, () => void>()

  function set(key: string, isTyping: boolean) {
    timers.get(key)?.()
    timers.delete(key)
    if (isTyping) {
      const cancel = clock.after(TYPING_AUTOCLEAR_MS, () => set(key, false))
      timers.set(key, cancel)
    }
    // A key without an entry counts as false, so a stop for someone who never typed returns the
    // held object as it is.
    marks.update((held) => ((held[key] ?? false) === isTyping ? held : withKey(held, key, isTyping)))
  }

  return {
    marks,
    set,
    reset() {
      for (const cancel of timers.values()) cancel()
      timers.clear()
      marks.set(NO_MARKS)
    },
  }
}

const NO_MEMBER_MARKS: ByKey<ByKey<boolean>> = {}

/** The marks of conversations with several people: by conversation, and then by member. */
export function createMemberTyping(clock: Clock) {
  const marks = createStore(NO_MEMBER_MARKS)
  const conversations = new Map<string, TypingMarks>()

  function open(key: string): TypingMarks {
    const members = createTypingMarks(clock)
    members.marks.subscribe(() => marks.set(withKey(marks.get(), key, members.marks.get())))
    conversations.set(key, members)
    return members
  }

  function keepOnly(keep: (key: string) => boolean) {
    for (const [key, members] of conversations) {
      if (keep(key)) continue
      members.reset()
      conversations.delete(key)
    }
    // Pruning comes last, because a reset above can write its conversation back through the
    // subscription.
    marks.set(pruneWhere(marks.get(), keep))
  }

  return {
    marks,
    set: (key: string, memberId: string, isTyping: boolean) =>
      (conversations.get(key) ?? open(key)).set(memberId, isTyping),
    keepOnly,
    reset: () => keepOnly(() => false),
  }
}
