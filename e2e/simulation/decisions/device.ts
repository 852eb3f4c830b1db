// A computer on which someone decides things, and what its person is told of them.
import type { MemoryService, TestAccount } from '../../../service/index.ts'
import type { Clock } from '../../../shared/clock.ts'
import type { ClientFrame, ServerFrame, UserRecord } from '../../../shared/frames/index.ts'
import type { OutboxEntry } from '../../../shared/outbox.ts'
import { channelPermsFrom } from '../../../shared/permissions.ts'
import { fateOf } from '../../../src/ground/gateway/frame-fates.ts'
import { type Client, type Notices, startClient } from '../client.ts'
import type { Dice } from '../dice.ts'
import { createNetwork } from '../network.ts'
import type { Judge } from './judge.ts'
import type { Known } from './matters.ts'

interface Surroundings {
  service: MemoryService
  clock: Clock
  dice: Dice
  communityId: string
  judge: Judge
  /** Counts the moments of the story. */
  now(): number
  tell(line: string): void
}

/** A notice, with the frames that it may be about. */
interface Told {
  at: number
  /** What the device had heard by then. */
  known: Known
  isAbout(frame: ClientFrame): boolean
}

type Connect = MemoryService['connect']

/** What a frame changes, but not how. */
export const subjectOf = (frame: ClientFrame): string =>
  JSON.stringify(Object.entries(frame).filter(([field]) => /^type$|(Id|Nonce)$/.test(field)))

/**
 * Tells decisions from the rest of the traffic. The judge is told of these frames alone, and
 * `waiting` lists no others.
 */
const isAction = (frame: ClientFrame) => fateOf(frame).action !== undefined

/**
 * Runs one client at a time and listens at both ends of its link. #start reports a frame to the
 * judge when it goes to a socket, and #connect reports it again once the service has handled it.
 * The disk, the mutes and the notices outlast a restart, while the client doesn't.
 */
export class Device {
  readonly name: string
  readonly account: TestAccount
  readonly network: ReturnType<typeof createNetwork>
  client: Client

  /** Oldest first. */
  readonly told: Told[] = []

  readonly #around: Surroundings
  readonly #disk: { token: string; outbox: string }
  #self: UserRecord | undefined
  #mutes: ReadonlyMap<string, number> = new Map()
  /**
   * Does nothing except during sentBy, which puts a collector here for a moment.
   */
  #onSend = (_frame: ClientFrame) => {}

  constructor(name: string, account: TestAccount, around: Surroundings) {
    this.name = name
    this.account = account
    this.#around = around
    // The outbox starts as '[]' because `waiting` parses it even if no client has saved anything
    // yet.
    this.#disk = { token: around.service.signIn(account.id).token, outbox: '[]' }
    // The network gets this wrapper in place of the real service, so the sockets it opens pass
    // through #connect.
    const service = { connect: (wire: Parameters<Connect>[0]) => this.#connect(wire) }
    this.network = createNetwork({ ...around, service, tap: { onArrived() {}, onSent: () => () => {} } })
    // Comes last, since starting a client uses the disk and may open a socket on the network at
    // once.
    this.client = this.#start()
  }

  /** What it has heard of the service's state. */
  get known(): Known {
    const { communityId } = this.#around
    const { communities, channelOverrides, communityRosters } = this.client.communities.state.get()
    const { friends, blocked } = this.client.friends.state.get()
    const [community, roster] = [communities[communityId], communityRosters[communityId]]
    return {
      community,
      // Whoever may no longer change them isn't told of changes either.
      overrides: channelPermsFrom(community?.myPerms).canManageRoles ? channelOverrides : undefined,
      members: roster && Object.values(roster),
      self: this.#self,
      mutes: this.#mutes,
      // The lists come together.
      blockedIds: friends.length > 0 ? blocked.map(({ userId }) => userId) : undefined,
    }
  }

  /** What the person did that is still on its way. */
  get waiting(): ClientFrame[] {
    // Read from the disk and not from the client, so it shows what would survive a restart at this
    // moment.
    const entries: OutboxEntry[] = JSON.parse(this.#disk.outbox)
    return entries.map(({ msg }) => msg).filter(isAction)
  }

  /**
   * Collects what is sent while `act` runs. Frames sent after an await inside it come too late,
   * and a nested call would end the outer collection early.
   */
  sentBy(act: () => unknown): readonly ClientFrame[] {
    const sent: ClientFrame[] = []
    this.#onSend = (frame) => void sent.push(frame)
    act()
    this.#onSend = () => {}
    return sent
  }

  /** Asks for what the panes of the settings ask for. */
  openSettings(): void {
    const { known, client } = this
    if (!known.community) return
    client.communities.actions.requestRoster(known.community.id)
    if (known.overrides) client.communities.actions.requestCommunityOverrides(known.community.id)
  }

  restart(): void {
    // The old client must stop before the next one starts, or both would save to the same disk.
    // Forgetting #self leaves the person's own matters out of `known` until the new client is
    // signed in.
    this.client.stop()
    this.#self = undefined
    this.client = this.#start()
  }

  #start(): Client {
    const { clock, dice, judge, now } = this.#around
    return startClient({
      clock,
      random: dice.random,
      disk: this.#disk,
      notices: this.#notices(),
      // Looks the field up at each frame, because sentBy swaps it while the client is running.
      onSend: (frame) => this.#onSend(frame),
      onSelf: (self) => {
        this.#self = self
      },
      openSocket: (url, events) => {
        const socket = this.network.openSocket(url, events)
        const send = (text: string) => {
          const frame: ClientFrame = JSON.parse(text)
          // The judge hears of it before the socket does. Were the service to handle the frame
          // within send, the judge would otherwise note it as underway after its arrival and go on
          // taking it for lost.
          if (isAction(frame)) judge.wrote(this, frame, now())
          socket.send(text)
        }
        return { ...socket, send }
      },
      muteSink: {
        register: () => () => {},
        applyAll: (mutes = []) => {
          this.#mutes = new Map(mutes.map(({ convoId, mutedUntil }) => [convoId, mutedUntil]))
        },
        applyOne: (convoId, mutedUntil) => {
          // Copies the map instead of changing it, because a notice in `told` may still hold the
          // old one as what was known then.
          this.#mutes = new Map(this.#mutes).set(convoId, mutedUntil)
        },
      },
    })
  }

  #notices(): Notices {
    const hear = (text: string, isAbout: Told['isAbout']) => {
      this.#around.tell(`${this.name} is told: ${text}`)
      this.told.push({ at: this.#around.now(), known: this.known, isAbout })
    }
    return {
      onOutboxDrop(entries) {
        // Matches by type and ids, not by content, so the notice also counts for another frame
        // with the same subject, such as an earlier choice for the same setting.
        for (const { msg } of entries)
          hear(`this was given up: ${msg.type}`, (frame) => subjectOf(frame) === subjectOf(msg))
      },
      onUnconfirmed: (what) =>
        hear(`the connection was lost while you ${what}`, (frame) => fateOf(frame).once === what),
      // The error names no frame, so it may be about anything sent to a community or channel.
      onCommunityError: (error) => hear(error, ({ type }) => /^(community|channel)-/.test(type)),
      // A change that waits isn't lost, so the person hears nothing. Otherwise the notice could be
      // about any frame.
      onChangeUnsent: (waits) => waits || hear('nothing was changed', () => true),
    }
  }

  /** Lets the judge see what the service makes of each frame. */
  #connect(wire: Parameters<Connect>[0]): ReturnType<Connect> {
    const { service, judge, now } = this.#around
    // Belongs to this one socket. The judge compares it with the device's latest connection, and
    // so recognises a frame that arrives over an older socket.
    let connectedAt = 0
    let answers: ServerFrame[] = []
    const link = service.connect({
      ...wire,
      send(text) {
        answers.push(JSON.parse(text))
        wire.send(text)
      },
    })
    if (!link) return link
    const receive = (text: string) => {
      // Emptied before each frame, so the answers are what the service sends on this socket while
      // it handles that frame.
      answers = []
      link.receive(text)
      const frame: ClientFrame = JSON.parse(text)
      if (frame.type === 'hello') {
        // Noted after the service took the hello and before any later frame is judged, since the
        // judge compares changes with what was held at this connection.
        connectedAt = now()
        judge.connected(this, connectedAt)
      }
      if (isAction(frame)) judge.handled({ device: this, at: now(), frame, answers, connectedAt })
    }
    return { ...link, receive }
  }
}
