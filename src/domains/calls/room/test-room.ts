import { vi } from 'vitest'
import type { RoomMember } from '../../../../shared/frames/room.ts'
import { testNetwork } from '../../../ground/gateway/test-network.ts'
import { playConnections } from '../mesh/test-connection.ts'
import { createRoom } from './room.ts'

export const member = (id: string, name: string, more?: Partial<RoomMember>): RoomMember => ({
  id,
  name,
  protocol: 5,
  clientId: `client-${name}`,
  userId: `user-${name}`,
  ...more,
})

/** A room that was entered as "m", with the relay and the connections played by the test. */
export function joinedRoom(...peers: RoomMember[]) {
  vi.spyOn(console, 'info').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const [network, connections] = [testNetwork(), playConnections()]
  const toasts: string[] = []
  const cues: string[] = []
  const options = {
    getIceServers: (): RTCIceServer[] => [],
    getSessionId: () => 's1',
    toast: (text: string) => void toasts.push(text),
    cue: (cue: string) => void cues.push(cue),
    onRejected: vi.fn(),
    control: {},
    environment: network,
  }
  const room = createRoom(options)
  const hear = (frame: object) => network.latest().receive(frame)
  const admit = (self: string, present: RoomMember[]) => {
    network.latest().accept()
    hear({ type: 'peers', self, peers: present })
  }
  function join() {
    room.connect('ws://relay')
    room.join({ room: 'r', name: 'Me', clientId: 'mine', localStream: null })
  }
  join()
  admit('m', peers)
  return {
    ...network,
    room,
    options,
    connections,
    toasts,
    cues,
    hear,
    join,
    admit,
    tiles: () =>
      [...room.state.get().participants.values()].map((tile) => tile.id + (tile.reconnecting ? ' held' : '')),
    sent: (type: string) => network.latest().sent.filter((frame) => frame.type === type),
    reconnect(self: string, ...present: RoomMember[]) {
      network.latest().drop()
      network.untilNextSocket()
      admit(self, present)
    },
  }
}
