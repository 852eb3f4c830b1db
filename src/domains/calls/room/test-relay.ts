import type { RoomClientFrame, RoomMember } from '../../../../shared/frames/room.ts'
import type { OpenSocket, SocketEvents } from '../../../ground/gateway/socket.ts'

/** One room of a relay inside the page, for tests with real connections. `ids` are given out in order. */
export function testRelay(ids: string[], protocol?: number) {
  const present = new Map<SocketEvents, RoomMember>()
  const relay = { openSocket: open satisfies OpenSocket, cut, loses: (_frame: RoomClientFrame) => false }

  function tell(frame: object, isMeant: (member: RoomMember) => boolean) {
    for (const [events, member] of present) if (isMeant(member)) setTimeout(() => events.onText(JSON.stringify(frame)))
  }

  function join(events: SocketEvents, member: RoomMember) {
    const peers = [...present.values()]
    present.set(events, member)
    tell({ type: 'peers', self: member.id, peers }, (other) => other === member)
    tell({ type: 'peer-joined', peer: member }, (other) => other !== member)
  }

  function receive(events: SocketEvents, frame: RoomClientFrame) {
    if (frame.type === 'join') {
      const { name, clientId } = frame
      return join(events, { id: ids.shift() ?? '', name, clientId, protocol: protocol ?? frame.protocol })
    }
    const sender = present.get(events)
    if (!sender || frame.type === 'ping' || relay.loses(frame)) return
    const isMeant = (other: RoomMember) => ('to' in frame ? other.id === frame.to : other !== sender)
    tell({ ...frame, from: sender.id, name: sender.name }, isMeant)
  }

  function leave(events: SocketEvents, type: 'peer-left' | 'peer-reconnecting') {
    const member = present.get(events)
    if (present.delete(events)) tell({ type, id: member?.id }, () => true)
  }

  function cut(name: string) {
    for (const [events, member] of present) {
      if (member.name !== name) continue
      leave(events, 'peer-reconnecting')
      events.onClose()
    }
  }

  function open(_url: string, events: SocketEvents): ReturnType<OpenSocket> {
    let state: 'connecting' | 'open' = 'connecting'
    setTimeout(() => {
      state = 'open'
      events.onOpen()
    })
    return {
      state: () => state,
      send: (text) => receive(events, JSON.parse(text)),
      close: () => leave(events, 'peer-left'),
    }
  }

  return relay
}
