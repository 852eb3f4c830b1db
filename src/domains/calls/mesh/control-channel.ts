// Remote-control input must arrive at once or not at all, so it is neither ordered, repeated nor queued.
import { parseJson } from '../../../../shared/json.ts'
import { logFailure, type MeshPeerState, type MeshState } from './peer.ts'

const LABEL = 'control'
const CONTROL_CHANNEL_MAX_BUFFERED = 256 * 2 ** 10

function bindControlChannel({ callbacks }: MeshState, peer: MeshPeerState, channel: RTCDataChannel) {
  peer.controlChannel = channel
  channel.onmessage = ({ data }) => {
    const frame = typeof data === 'string' ? parseJson(data) : undefined
    try {
      if (frame !== undefined) callbacks.onControlInput?.(peer.id, frame)
    } catch (error) {
      logFailure('[mesh] control input failed', error)
    }
  }
  channel.onclose = () => {
    if (peer.controlChannel !== channel) return
    peer.controlChannel = null
    callbacks.onControlRevoke?.(peer.id, peer.name)
  }
}

export function openControlChannel(mesh: MeshState, peer: MeshPeerState): void {
  if (peer.polite) {
    peer.pc.ondatachannel = ({ channel }) => channel.label === LABEL && bindControlChannel(mesh, peer, channel)
  } else {
    bindControlChannel(mesh, peer, peer.pc.createDataChannel(LABEL, { ordered: false, maxRetransmits: 0 }))
  }
}

export function closeControlChannel({ callbacks }: MeshState, peer: MeshPeerState): void {
  const channel = peer.controlChannel
  if (!channel) return
  peer.controlChannel = null
  channel.close()
  // A channel whose connection is closed with it need not report its end.
  queueMicrotask(() => callbacks.onControlRevoke?.(peer.id, peer.name))
}

export function sendOnControlChannel({ controlChannel: channel }: MeshPeerState, frame: object): boolean {
  if (channel?.readyState !== 'open' || channel.bufferedAmount > CONTROL_CHANNEL_MAX_BUFFERED) return false
  channel.send(JSON.stringify(frame))
  return true
}
