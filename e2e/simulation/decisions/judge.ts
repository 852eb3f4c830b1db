// Follows every decision from the press to the service. Throws at the first that is done twice, too late, or not at all.
import { fail, ok } from 'node:assert'
import type { ChatMessage, ClientFrame, ServerFrame } from '../../../shared/frames/index.ts'
import { type Device, subjectOf } from './device.ts'
import { type Decisions, inWords, type Known } from './matters.ts'

interface Moment {
  device: Device
  at: number
}

export interface Consequences {
  /** The channel that fewer people can read afterwards, or "all". */
  hides?: string | false
  /** Screens show it when this was lost. */
  isSeen?: boolean
}

interface Press extends Moment, Consequences {
  matter: string
  to: unknown
  /** What the device showed of the service's state. */
  heard: Decisions
  frames: readonly ClientFrame[]
  isUpload?: boolean
  /** The service held that at some time since. */
  wasSo?: boolean
  /** When the service did it, or something newer of the same person. */
  doneAt?: number
  /** Its device was done with it when the same was decided again. */
  isOver?: boolean
  /** It came from a dying socket. */
  isLate?: boolean
  /** When it first went to a socket. */
  writtenAt?: number
  isRefused?: boolean
}

interface Words extends Moment {
  channelId: string
  frames: readonly ClientFrame[]
  isRefused?: boolean
}

/** A frame that the service has handled. */
interface Handled extends Moment {
  frame: ClientFrame
  answers: readonly ServerFrame[]
  connectedAt: number
}

/** When a device last connected, and what the service held then. */
interface Connection {
  at: number
  held: Decisions
}

const isPublic = ({ frames }: Press) => frames.some((frame) => 'communityId' in frame)

/** What its person was told of it. */
const wordsOn = ({ device, at, frames }: Press | Words) =>
  device.told.filter((told) => told.at > at && frames.some(told.isAbout))

const isTold = (done: Press | Words, before = Infinity) => wordsOn(done).some(({ at }) => at < before)

const asText = ({ device, at, matter, to }: Press) => `“${matter}: ${inWords(to)}” (${at}. ${device.name})`

const isIn = ({ frames }: Press, frame: ClientFrame) => frames.some((each) => subjectOf(each) === subjectOf(frame))

export function createJudge(truth: () => Decisions, read: (known: Known) => Decisions) {
  let held = truth()
  let presses: Press[] = []
  const connections = new Map<Device, Connection>()
  /** What went to a socket and hasn't reached the service. */
  let underway: (Moment & { frame: ClientFrame })[] = []
  const words = new Map<string, Words>()
  /** The ids of the stored messages, by their words. */
  const stored = new Map<string, string>()

  const isLost = (press: Press) =>
    underway.some(({ device, at, frame }) => device === press.device && at > press.at && isIn(press, frame))

  const ownOf = ({ device, matter }: Pick<Press, 'device' | 'matter'>) =>
    presses.filter((each) => each.device === device && each.matter === matter)

  function isInForce(press: Press) {
    const { matter, to, at, wasSo } = press
    const wasDone = ownOf(press).some((each) => each.to === to && (each.doneAt ?? 0) >= at)
    return wasDone || wasSo || !held.has(matter) || held.get(matter) === to
  }

  /** What the person did later in the community, and the service earlier. */
  const overtakerOf = (press: Press) =>
    isPublic(press) &&
    presses.find((each) => isPublic(each) && each.device === press.device && each.at > press.at && each.doneAt)

  /** What another device decided later, and the service told this one before the press left it. */
  function rivalOf({ device, matter, to, at, heard }: Press, connection: Connection) {
    const found = connection.held.get(matter)
    const mayBeOwn = ownOf({ device, matter }).some(
      (each) => each.to === found && (each.writtenAt ?? Infinity) < connection.at,
    )
    if (found === to || mayBeOwn || !heard.has(matter) || heard.get(matter) === found) return undefined
    return presses.find(
      (each) =>
        each.matter === matter &&
        each.device !== device &&
        each.at > at &&
        each.to === found &&
        (each.doneAt ?? Infinity) < connection.at,
    )
  }

  function checkChange({ device, at, connectedAt }: Handled, matter: string, before: unknown) {
    const after = held.get(matter)
    const change = `${device.name} changed “${matter}” from ${inWords(before)} to ${inWords(after)}`
    const own = ownOf({ device, matter })
    const connection = connections.get(device)
    // What went to a dying socket can still arrive after everything else. No client can call it back.
    if (connection?.at !== connectedAt) {
      const late = own.find(({ to }) => to === after)
      if (late) Object.assign(late, { doneAt: late.doneAt ?? at, isLate: true })
      return
    }
    const open = own.filter(({ to, doneAt, isOver }) => to === after && !doneAt && !isOver)
    const press = open.find((each) => !overtakerOf(each)) ?? open[0]
    if (!press) {
      const wasAsked = own.some(({ to }) => to === after)
      return fail(`${change}, which ${wasAsked ? 'had been done already' : 'nobody asked for'}`)
    }
    const overtaker = overtakerOf(press)
    if (overtaker) fail(`${change} only after ${asText(overtaker)}`)

    const rival = rivalOf(press, connection)
    if (rival) fail(`${change}, against the newer ${asText(rival)}`)
    for (const each of own) if (each.at <= press.at) each.doneAt ??= at
  }

  function checkWords(body: string, answers: readonly ServerFrame[]) {
    const own = words.get(body)
    for (const answer of answers) {
      if (answer.type === 'channel-message') checkStored(answer.message)
      if (own && answer.type === 'channel-rejected') own.isRefused = true
    }
  }

  function checkStored({ id, body }: ChatMessage) {
    if (stored.get(body) === id) return
    ok(!stored.has(body), `“${body}” was stored twice`)
    stored.set(body, id)
    const own = words.get(body)
    if (!own) return
    const ofWriter = presses.filter(({ device }) => device === own.device)
    const earlier = new Map(ofWriter.filter(({ at }) => at < own.at).map((press) => [press.matter, press]))
    for (const press of earlier.values()) {
      const { matter, hides, isRefused } = press
      const isHidden = hides === 'all' || hides === own.channelId
      const isKnown = isInForce(press) || isRefused || isTold(press, own.at)
      // Whoever may read again may read everything.
      const isOpened = ofWriter.some((each) => each.matter === matter && each.at > own.at && !each.hides)
      ok(!isHidden || isKnown || isOpened, `“${body}” was stored before ${asText(press)}`)
    }
  }

  function checkOutcome(press: Press) {
    // Whoever is out of the community sees that nothing they did there counts any more.
    const isOut = isPublic(press) && !press.device.known.community
    if (isInForce(press) || isOut || (press.isSeen && isLost(press))) return
    ok(isTold(press), `${asText(press)} was lost, and nobody was told`)
    const rivals = presses.filter(({ matter }) => matter === press.matter)
    const hasRival = rivals.some(({ device, isUpload }) => device !== press.device || isUpload)
    const isGone = wordsOn(press).some(({ known }) => !read(known).has(press.matter))
    const isLate = ownOf(press).some((each) => each.isLate)
    const hasReason = hasRival || isGone || isLate || press.isRefused || isLost(press)
    ok(hasReason, `${asText(press)} was given up, though nothing stood against it`)
  }

  return {
    connected: (device: Device, at: number) => void connections.set(device, { at, held }),
    /** `waiting`: what the device still held of earlier decisions. */
    press(press: Press, waiting: readonly ClientFrame[]) {
      for (const each of ownOf(press)) each.isOver ||= !waiting.some((frame) => isIn(each, frame))
      const writtenAt = isLost(press) ? press.at : undefined
      presses.push({ ...press, writtenAt, wasSo: held.get(press.matter) === press.to })
    },
    write: (body: string, moment: Words) => void words.set(body, moment),
    wrote(device: Device, frame: ClientFrame, at: number) {
      underway.push({ device, frame, at })
      for (const press of presses) if (press.device === device && isIn(press, frame)) press.writtenAt ??= at
    },

    /** For what reaches the service at once. */
    settle(press: Moment & Pick<Press, 'matter' | 'to'>) {
      held = truth()
      presses.push({ ...press, isUpload: true, doneAt: press.at, heard: held, frames: [] })
    },

    handled(handled: Handled) {
      const { device, frame, answers } = handled
      const before = held
      held = truth()
      const text = JSON.stringify(frame)
      underway = underway.filter((each) => each.device !== device || JSON.stringify(each.frame) !== text)
      const isRefused = answers.some(({ type }) => type === 'community-error')
      for (const press of presses.filter((each) => each.device === device && isIn(each, frame))) {
        press.isRefused ||= isRefused
      }
      for (const press of presses) press.wasSo ||= held.get(press.matter) === press.to
      // A message lists its conversation again, which nobody has to ask for.
      const changed =
        frame.type === 'dm-send' ? [] : [...before].filter(([matter, value]) => held.get(matter) !== value)
      for (const [matter, value] of changed) if (held.has(matter)) checkChange(handled, matter, value)
      if (frame.type === 'channel-send') checkWords(frame.body, answers)
    },

    /** Call it once everything has settled. */
    checkOutcomes() {
      for (const press of new Map(presses.map((each) => [each.matter, each])).values()) checkOutcome(press)
      presses = []
      for (const [body, own] of words)
        ok(stored.has(body) || own.isRefused || isTold(own), `“${body}” was lost, and nobody was told`)
    },
  }
}

export type Judge = ReturnType<typeof createJudge>
