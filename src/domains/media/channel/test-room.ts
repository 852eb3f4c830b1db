/*
 * An in-memory relay with one room, for tests that need peers to find each other without a server.
 * Each `openSocket` call makes a socket whose frames go straight into `receive`, while replies
 * come back through timers, as they would from a network. The sockets share `members`, through
 * which joins and departures are told and signalling frames are passed on, and `relayed` records
 * the latter for the test to look at.
 */
import { type Clock, systemClock } from '../../../../shared/clock.ts'
import type { RoomClientFrame, RoomMember, RoomServerFrame } from '../../../../shared/frames/room.ts'
import type { GatewayEnvironment } from '../../../ground/gateway/socket.ts'

/** One room of a relay that admits everybody. A join's `sessionId` is taken as its account. */
export function playRoom(clock: Clock = systemClock) {
  const members = new Map<string, { member: RoomMember; hear(frame: RoomServerFrame): void }>()
  const relayed: { type: string; to: string | undefined }[] = []
  let sockets = 0

  function tellAll(frame: RoomServerFrame) {
    for (const { hear } of members.values()) hear(frame)
  }

  const openSocket: GatewayEnvironment['openSocket'] = (_url, events) => {
    const id = `socket-${++sockets}`
    const hear = (frame: RoomServerFrame) => void setTimeout(() => events.onText(JSON.stringify(frame)))
    setTimeout(events.onOpen)

    function receive(frame: RoomClientFrame) {
      if (frame.type === 'join') {
        const member = { id, name: frame.name, clientId: frame.clientId, userId: frame.sessionId }
        // Listed to the joiner but absent from `members`, so whatever is sent to it reaches
        // nobody.
        const ownOlderSocket = { ...member, id: `${id}-old` }
        hear({ type: 'peers', self: id, peers: [ownOlderSocket, ...[...members.values()].map((m) => m.member)] })
        // Comes before `members.set`, so that a joiner doesn't hear of its own arrival.
        tellAll({ type: 'peer-joined', peer: member })
        members.set(id, { member, hear })
      } else if (frame.type === 'offer' || frame.type === 'answer' || frame.type === 'ice') {
        relayed.push({ type: frame.type, to: members.get(frame.to)?.member.userId })
        members.get(frame.to)?.hear({ ...frame, from: id })
      }
    }

    return {
      state: () => 'open',
      send: (text) => receive(JSON.parse(text)),
      // `delete` is true only for a socket that had joined and not yet left, so a second `close`
      // announces nothing.
      close: () => void (members.delete(id) && tellAll({ type: 'peer-left', id })),
    }
  }

  return { environment: { clock, openSocket }, members, relayed, tellAll }
}
