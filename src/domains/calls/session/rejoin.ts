// A call goes on through a restart for an update: the main process keeps a marker, which the next start reads once.
import type { UpdateRejoinMarker } from '../../../../bridge/records.ts'
import { UPDATE_RECONNECT_HOLD_MS } from '../../../../shared/limits.ts'
import { type CallState, NO_CALL } from '../state.ts'
import { announceJoin } from './binding.ts'
import type { CallContext, Switches } from './context.ts'
import { type Lifecycle, newRoomId } from './lifecycle.ts'

/** As long as the marker itself counts. Nobody expects their microphone to open later than that. */
const VOICE_REJOIN_WAIT_MS = UPDATE_RECONNECT_HOLD_MS + 2 * 60_000

const warn = (error: unknown) => console.warn('[call] the call could not be carried over the restart', error)

function markerOf(call: CallState, switches: Switches): UpdateRejoinMarker {
  const { room: roomId, clientId, name, callChat, log, placing } = call
  const binding = call.binding.kind === 'none' ? (call.rejoined ?? NO_CALL) : call.binding
  return {
    roomId,
    clientId,
    name,
    ...switches,
    ...(binding.kind === 'voice' && { communityId: binding.communityId, channelId: binding.channelId }),
    ...((binding.kind === 'dm' || binding.kind === 'group') && { binding }),
    ...(callChat && { chat: callChat }),
    // A ring that is still waiting has reached nobody, and must not be logged as missed.
    ...(log && !placing && { callLog: log }),
  }
}

export function createRejoin({ options, gateway, clock, line, get, change }: CallContext, { beginCall }: Lifecycle) {
  let tried = false
  let pendingVoice: { marker: UpdateRejoinMarker; until: number } | null = null
  /** The client id of the call whose marker is stored. */
  let markedCall: string | null = null

  /** Reading the marker removes it. */
  function discardMarker() {
    markedCall = null
    window.palvorin?.getUpdateRejoin().catch(warn)
  }

  async function restartForUpdate() {
    if (get().view === 'call') {
      markedCall = get().clientId
      const stored = window.palvorin?.prepareUpdateRejoin(markerOf(get(), line.switches()))
      await Promise.all([stored?.catch(warn), line.announceRestart().catch(warn)])
    }
    if (!(await options().restart()) && markedCall) discardMarker()
  }

  const resumed = ({ clientId, name, micOn, camOn }: UpdateRejoinMarker, carried?: Partial<CallState>) => ({
    micOn,
    video: camOn,
    carried: { clientId: clientId || newRoomId(), ...(name && { name }), ...carried },
  })

  async function readMarker() {
    const selfId = options().self?.id
    const marker = await window.palvorin?.getUpdateRejoin().catch(warn)
    if (!marker?.roomId || get().view === 'call' || options().self?.id !== selfId) return
    if (marker.communityId && marker.channelId) {
      pendingVoice = { marker, until: clock.now() + VOICE_REJOIN_WAIT_MS }
      return rejoinVoice()
    }
    const { roomId, binding = NO_CALL, chat = null, callLog } = marker
    const log = callLog?.roomId === roomId ? callLog : null
    beginCall(NO_CALL, roomId, resumed(marker, { callChat: chat, log, rejoined: binding }))
  }

  /** Waits until the channel is known. */
  function rejoinVoice() {
    if (!pendingVoice) return
    const { marker, until } = pendingVoice
    const { communityId = '', channelId = '' } = marker
    const channel = gateway.communities.get().communities[communityId]?.channels.find(({ id }) => id === channelId)
    const roomId = channel?.kind === 'voice' && channel.roomId
    const lapsed = get().view === 'call' || clock.now() > until
    if (lapsed || roomId) pendingVoice = null
    if (lapsed || !roomId) return
    beginCall({ kind: 'voice', communityId, channelId }, roomId, { ...resumed(marker), minimized: true })
  }

  function announceOnceJoined() {
    const { rejoined, peerCount, room, callChat } = get()
    if (!rejoined || peerCount === 0) return
    const grew = rejoined.kind === 'dm' && (peerCount > 1 || callChat?.kind === 'group')
    const binding = grew ? NO_CALL : rejoined
    change({ rejoined: null, binding })
    announceJoin(binding, room, gateway)
  }

  return {
    restartForUpdate: () => void restartForUpdate(),
    isMarked: () => markedCall !== null,
    forget() {
      pendingVoice = null
    },
    follow() {
      const { view, clientId } = get()
      if (!tried && options().self && view === 'home') {
        tried = true
        void readMarker()
      }
      if (markedCall && (view !== 'call' || clientId !== markedCall)) discardMarker()
      rejoinVoice()
      announceOnceJoined()
    },
  }
}
