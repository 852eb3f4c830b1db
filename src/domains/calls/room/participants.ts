import type { Sharing } from '../../../../shared/frames/room.ts'
import { patched } from '../../../ground/state/records.ts'

export interface CallParticipant {
  /** New after each of the member's reconnects. */
  id: string
  name: string
  /** All sound, and the camera. The streams stay the same while tracks come and go; the entry is replaced then. */
  stream: MediaStream | null
  screenStream: MediaStream | null
  videoOff: boolean
  micOff: boolean
  sharing: Sharing
  connState: RTCPeerConnectionState
  clientId?: string
  protocol?: number
  /** Absent when the server withholds the account. */
  userId?: string
  /** The tile is held for a member who dropped. */
  reconnecting?: boolean
}

/** By peer id, in the order of the tiles. */
export type Participants = ReadonlyMap<string, CallParticipant>

type Changes = Partial<CallParticipant>

const blankEntry = (id: string): CallParticipant => ({
  id,
  name: 'peer',
  stream: null,
  screenStream: null,
  videoOff: false,
  micOff: false,
  sharing: null,
  connState: 'new',
})

/** Always makes a new entry, also where there was none. */
export const withEntry = (all: Participants, id: string, changes: Changes): Participants =>
  new Map(all).set(id, { ...(all.get(id) ?? blankEntry(id)), ...changes })

export function withChangedEntry(all: Participants, id: string, changes: Changes): Participants {
  const entry = all.get(id)
  return !entry || patched(entry, changes) === entry ? all : withEntry(all, id, changes)
}

export const withoutEntry = (all: Participants, id: string): Participants =>
  all.has(id) ? new Map([...all].filter(([held]) => held !== id)) : all

/** The member who came back gets the place of its old tile. */
export function withSuccessor(all: Participants, formerId: string, id: string, known: Changes): Participants {
  const fresh = { ...blankEntry(id), ...known }
  const entries = [...withoutEntry(all, id).values()].map((entry) => (entry.id === formerId ? fresh : entry))
  return new Map([...entries, fresh].map((entry) => [entry.id, entry]))
}

/** The other people. A second device or a lingering socket doesn't make a call between two into a group call. */
export function peopleIn(all: Participants, selfUserId?: string) {
  const people = new Map([...all.values()].map(({ userId, clientId, id }) => [userId ?? clientId ?? id, userId]))
  if (selfUserId) people.delete(selfUserId)
  const [onlyPeerId = null] = people.size === 1 ? people.values() : []
  return { peerCount: people.size, onlyPeerId }
}
