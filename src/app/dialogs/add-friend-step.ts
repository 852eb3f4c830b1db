// The welcome's first friend request. The server answers none directly: it shows up in a list, or as an error.
import type { FriendRecord } from '../../../shared/frames/index.ts'
import { handleKey } from '../../../shared/handles.ts'
import type { FriendsState } from '../../domains/friends/index.ts'

export const ADD_ANSWER_MS = 10_000

export type AddStep =
  | { phase: 'idle' | 'shape' | 'self' }
  | { phase: 'sending' | 'slow'; handle: string; key: string; wasFriend: boolean }
  /** `accepted`: that person had asked first, so the two are friends at once. */
  | { phase: 'sent' | 'accepted'; handle: string }
  | { phase: 'failed'; error: string }

type Lists = Pick<FriendsState, 'friends' | 'outgoing' | 'friendError'>

export const IDLE: AddStep = { phase: 'idle' }

const holds = (people: readonly FriendRecord[], key: string) =>
  people.some(({ username }) => handleKey(username) === key)

export const maySubmit = (step: AddStep, typed: string): boolean =>
  typed.trim() !== '' && !(step.phase === 'sending' && step.key === handleKey(typed))

export function submitted(typed: string, ownHandle: string, { friends }: Lists): AddStep {
  const handle = typed.trim()
  const key = handleKey(handle)
  if (!key) return { phase: 'shape' }
  if (key === handleKey(ownHandle)) return { phase: 'self' }
  return { phase: 'sending', handle, key, wasFriend: holds(friends, key) }
}

export const isRefused = ({ phase }: AddStep): boolean => phase === 'shape' || phase === 'self' || phase === 'failed'

/** The same step for as long as there is no answer. */
export function answered(step: AddStep, { friends, outgoing, friendError }: Lists): AddStep {
  if (step.phase !== 'sending' && step.phase !== 'slow') return step
  if (holds(outgoing, step.key)) return { phase: 'sent', handle: step.handle }
  if (friendError) return { phase: 'failed', error: friendError }
  return !step.wasFriend && holds(friends, step.key) ? { phase: 'accepted', handle: step.handle } : step
}
