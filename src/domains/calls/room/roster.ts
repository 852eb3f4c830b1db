// Turns what the mesh reports into tiles, and keeps the tile of someone who dropped until they are back.
import type { Clock } from '../../../../shared/clock.ts'
import type { RoomMember } from '../../../../shared/frames/room.ts'
import { UPDATE_RECONNECT_HOLD_MS } from '../../../../shared/limits.ts'
import type { DropCause, MeshCallbacks } from '../mesh/index.ts'
import { type Participants, withChangedEntry, withEntry, withoutEntry, withSuccessor } from './participants.ts'

const RECONNECT_HOLD_MS = UPDATE_RECONNECT_HOLD_MS
const ROSTER_GAP_HOLD_MS = 30_000
/**
 * Someone who announced a restart is given longer than someone merely missing from a new roster.
 */
const HOLD_MS: Record<DropCause, number> = { restart: RECONNECT_HOLD_MS, absent: ROSTER_GAP_HOLD_MS }

interface RosterOptions {
  clock: Clock
  participants(): Participants
  publish(participants: Participants): void
  announce(name: string, what: 'joined' | 'left'): void
  /** That peer id is no more; `successorId` when the member came back under another. */
  onGone(id: string, successorId?: string): void
}

export function createRoster({ clock, participants, publish, announce, onGone }: RosterOptions) {
  /** For each held tile, the function that cancels its end. */
  const holds = new Map<string, () => void>()

  // Cancels the timer along with the entry and tells whether the tile was held. Deleting the entry
  // alone would let the timer remove a member who is back.
  function release(id: string): boolean {
    holds.get(id)?.()
    return holds.delete(id)
  }

  function remove(id: string) {
    release(id)
    publish(withoutEntry(participants(), id))
    onGone(id)
  }

  /** Anyone can send any client id, so it counts only together with the account. */
  function predecessorOf({ id, clientId, userId }: RoomMember): string | undefined {
    const others = [...participants().values()].filter((entry) => entry.id !== id)
    // Only a held tile can be taken over, so a client id that is still present displaces nobody.
    // An empty client id matches nothing.
    const sameClient = others.findLast((entry) => holds.has(entry.id) && clientId && entry.clientId === clientId)
    if (sameClient && (sameClient.userId ?? userId) === userId) return sameClient.id
    const seen = participants().get(id)
    // A tile that already has an identity is being listed again, not succeeding another. One made
    // by an early state frame has none and may still find its predecessor.
    if (!userId || seen?.clientId || seen?.userId) return undefined
    const sameAccount = others.filter((entry) => entry.userId === userId)
    // One device still present makes the newcomer an additional device. With no tile of the
    // account the list is empty, and the result is undefined.
    return sameAccount.every((entry) => holds.has(entry.id)) ? sameAccount.at(-1)?.id : undefined
  }

  const callbacks = {
    onPeerJoined(member, isNew) {
      const formerId = predecessorOf(member)
      const wasHeld = release(member.id)
      if (formerId) {
        release(formerId)
        publish(withSuccessor(participants(), formerId, member.id, member))
        // Returns before the announcement: coming back under another id is not told as joining.
        return onGone(formerId, member.id)
      }
      // Only a tile that was held gets its connection state reset; spreading false adds nothing.
      const back = wasHeld && ({ reconnecting: false, connState: 'new' } as const)
      publish(withEntry(participants(), member.id, { ...member, ...back }))
      if (isNew) announce(member.name, 'joined')
    },
    onPeerReconnecting(id, cause, name) {
      // A second drop starts the time afresh; otherwise the earlier timer would end the new hold
      // too soon.
      release(id)
      const expire = () => {
        remove(id)
        // The end of a restart hold is not announced.
        if (cause === 'absent' && name) announce(name, 'left')
      }
      holds.set(id, clock.after(HOLD_MS[cause], expire))
      publish(withChangedEntry(participants(), id, { reconnecting: true, connState: 'disconnected' }))
    },
    onPeerLeft(id, name) {
      announce(name, 'left')
      remove(id)
    },
    onPeerState(id, { micOn, cameraOn, sharing }) {
      // A state frame may come before the member's record, and then it creates the tile.
      const change = participants().has(id) ? withChangedEntry : withEntry
      publish(change(participants(), id, { videoOff: !cameraOn, micOff: !micOn, sharing }))
    },
    onPeerConnectionState(id, connState) {
      // A held tile stays 'disconnected' whatever its old connection reports, until the member
      // joins again.
      if (!holds.has(id)) publish(withChangedEntry(participants(), id, { connState }))
    },
    onRemoteStream: (id, stream) => publish(withEntry(participants(), id, { stream })),
    onRemoteScreenStream: (id, screenStream) => publish(withEntry(participants(), id, { screenStream })),
  } satisfies Partial<MeshCallbacks>

  return {
    callbacks,
    /** Removes the tiles that an earlier mesh left behind. */
    prune(presentIds: readonly string[]) {
      // Held tiles are left to their own timers.
      for (const id of participants().keys()) if (!presentIds.includes(id) && !holds.has(id)) remove(id)
    },
    cancelHolds() {
      // Only the timers go; the tiles stay as they are, and the next prune can then remove them.
      for (const id of holds.keys()) release(id)
    },
  }
}
