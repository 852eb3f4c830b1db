// The heavy part of a call: devices, room, screen share and remote control, and how each follows the others.
import { patched } from '../../../ground/state/records.ts'
import { type Source, watch } from '../../../ground/state/source.ts'
import type { ShowToast } from '../../../ground/ui/feedback/index.ts'
import { type CallMedia, createCallMedia } from '../capture/index.ts'
import { createRemoteControl, type RemoteControl } from '../control/index.ts'
import { callPeerLabel } from '../people.ts'
import { createRoom, peopleIn, type Room } from '../room/index.ts'
import { createScreenShare, type ScreenShare } from '../share/index.ts'
import type { CallState } from '../state.ts'
import { type HeldKeys, micTransmitting } from '../transmit.ts'
import type { CallLine, EngineOptions, Switches } from './context.ts'

interface Parts {
  room: Room
  media: CallMedia
  share: ScreenShare
  control: RemoteControl
}

export interface CallEngine extends Parts {
  line: CallLine
  /** Returns the function that stops it. */
  start(): () => void
}

type Options = () => EngineOptions

function createParts(options: Options, leave: () => void): Parts {
  const { gateway } = options()
  const toast: ShowToast = (...shown) => options().toast(...shown)
  const warn = (text: string) => toast(text, 'warn')
  const cue = (name: string) => options().notifications.interaction(name)
  const mesh = () => room.mesh()
  const control = createRemoteControl({
    mesh,
    toast,
    nameFor: (peerId, fallback) =>
      callPeerLabel(peerId, room.state.get().participants, options().people.get(), fallback),
  })
  const room: Room = createRoom({
    getIceServers: () => gateway.connection.get().getIceServers(),
    getSessionId: () => gateway.connection.get().getSessionId(),
    toast,
    cue,
    onRejected: leave,
    control: control.meshHandlers,
  })
  return { room, control, media: createCallMedia({ mesh, warn, cue }), share: createScreenShare({ mesh, warn }) }
}

function createLine(options: Options, { room, media, share, control }: Parts) {
  /** Set while the join waits for the microphone. */
  let entering: Switches | null = null

  function joinOnceSettled() {
    const { settled, stream } = media.state.get()
    if (!entering || !settled) return
    const { camOn } = entering
    entering = null
    const { room: roomId, name, clientId } = options().state.get()
    room.join({ room: roomId, name, clientId, localStream: stream })
    media.meshChanged()
    share.meshChanged()
    if (camOn) void media.enableCamera()
  }

  const line: CallLine = {
    enter(switches) {
      media.setMicOn(switches.micOn)
      entering = switches
      media.open()
      room.connect(options().serverUrl ?? '') // at the same time
      joinOnceSettled()
    },
    hangUp() {
      entering = null
      room.reset()
      share.reset()
      control.reset()
      void media.disableCamera()
    },
    release: media.close,
    switches: () => ({ micOn: media.state.get().micOn, camOn: entering?.camOn ?? media.state.get().camOn }),
    disableCamera: () => void media.disableCamera(),
    switchOff() {
      media.switchMicOff()
      void media.disableCamera()
      void share.stopShare()
    },
    setControlPolicy: ({ mayRequest, controlOff }) => control.setPolicy(mayRequest, controlOff),
    announceRestart: room.announceRestart,
  }
  return { line, joinOnceSettled }
}

/** Calls `tell` now, and again whenever a field of what `read` returns has changed. */
function follow<Fields extends object>(sources: Source<unknown>[], read: () => Fields, tell: (fields: Fields) => void) {
  let told = read()
  tell(told)
  for (const source of sources) {
    source.subscribe(() => {
      const fields = patched(told, read())
      if (fields === told) return
      told = fields
      tell(fields)
    })
  }
}

function connect(options: Options, { room, media, share, control }: Parts, keys: Source<HeldKeys>) {
  const change = (changes: Partial<CallState>) => options().state.update((call) => patched(call, changes))
  const ownMedia = () => ({
    micOn: media.state.get().micOn,
    cameraOn: media.state.get().camOn,
    sharing: share.state.get().shareKind,
  })
  const controllable = () => ({ is: share.state.get().shareKind !== null && share.state.get().shareControllable })
  const transmitting = () => ({ is: micTransmitting({ ...media.state.get(), ...keys.get() }) })
  follow([media.state, keys], transmitting, ({ is }) => media.setTransmitting(is))
  follow([media.state, share.state], ownMedia, room.setMediaState)
  follow([share.state], controllable, ({ is }) => control.setScreenSharing(is))
  watch(room.chat, ({ chatVisible, messages }) => {
    change({ callPanelVisible: chatVisible, usesRoomChat: messages.some(({ kind }) => kind === 'chat') })
  })
  watch(room.state, ({ participants, connStatus }) => {
    control.pruneToPeers(participants)
    const { peerCount, onlyPeerId } = peopleIn(participants, options().self?.id)
    change({ connStatus, peerCount, ...(peerCount > 0 && { onlyPeerId }) })
  })
}

export function createCallEngine(options: Options, keys: Source<HeldKeys>, leave: () => void): CallEngine {
  const parts = createParts(options, leave)
  const { line, joinOnceSettled } = createLine(options, parts)
  // These last as long as the parts do, so that no track is ever open before the keys are heeded.
  connect(options, parts, keys)
  parts.media.state.subscribe(joinOnceSettled)
  return { ...parts, line, start: parts.media.start }
}
