// A bad network and a hostile server, placed in front of the real service. Each fault returns the function that ends it.

import type { ChatRejectReason, DmRejectReason, ServerFrame } from '../../shared/frames/index.ts'
import { isRecord } from '../../shared/json.ts'
import { accountByEmail } from '../accounts/accounts.ts'
import type { Context } from '../core/context.ts'
import { type Reply, type Request, refusal } from '../core/http.ts'
import type { Front } from '../core/listen.ts'
import { type Download, type DownloadFault, watchDownloads } from './downloads.ts'
import {
  type Frame,
  isMeant,
  type Line,
  type Owner,
  openLine,
  ownerOfToken,
  type Passage,
  type Rule,
  type Who,
} from './line.ts'

type Heal = () => void

/** Which frames a fault touches. Unless told otherwise: every frame on its way to any client. */
interface FrameMatch {
  who?: Who
  type?: string
  toward?: 'client' | 'service'
}

export interface Faults {
  /** Cuts the open links; clients may come back at once. */
  drop(who?: Who): void
  /** The open links go silent both ways without closing, and catch up if healed in time. New ones work. */
  blackHole(who?: Who): Heal
  /** Cuts the links, each new one at its hello, and every HTTP request with that person's token or address. */
  keepOffline(who: Who): Heal
  /** Cuts that person's room sockets, and each new one at its join. Their gateway links stay. */
  cutRoomSockets(who: Who): Heal
  /** Refuses every new socket, and records the time of each try. Open ones stay. */
  refuseConnections(): { tries: number[]; heal: Heal }
  /** Late but in order: whatever follows a delayed frame waits behind it. */
  delay(ms: number, match?: FrameMatch): Heal
  /** Kept back while other frames pass; delivered when the fault is healed. */
  hold(match: FrameMatch): Heal
  /** Each arrives twice. */
  repeat(match: FrameMatch): Heal
  /** Never arrives. `{ who: sender, type: 'dm' }` stores a message and doesn't echo it. */
  lose(match: FrameMatch): Heal
  /** Arrives as `alter` returns it; unchanged when that is undefined. */
  rewrite(match: Omit<FrameMatch, 'toward'>, alter: (frame: Frame) => Frame | undefined): Heal
  refuseSends(reason: DmRejectReason | ChatRejectReason, who?: Who): Heal
  /** Requests under that path are taken and never answered. */
  hangHttp(path?: string): Heal
  refuseHttp(path: string, status: number, error?: string, headers?: Reply['headers']): Heal
  /** Cuts or stalls the next download from the storage, or makes all of them ignore `Range`. */
  breakDownload(fault: DownloadFault): Heal
  /** What the storage has served, oldest first. */
  downloads(): Download[]
  /** Any frame, or any text, as if the service had sent it. */
  push(frame: ServerFrame | string, who?: Who): void
  healAll(): void
  /** What reached the service, oldest first. */
  received(match?: Omit<FrameMatch, 'toward'>): Frame[]
  /** The HTTP requests that were made, answered or not, oldest first. */
  requests(path?: string): Request[]
}

type HttpRule = (request: Request) => Promise<Reply | null> | undefined

const SEND_TYPE = /^(dm|group|channel)-send$/

const matches = ({ who, type, toward = 'client' }: FrameMatch, passage: Passage) =>
  passage.toward === toward && (type === undefined || passage.frame.type === type) && isMeant(passage.line.owner, who)

function ownerOfRequest(ctx: Context, { body }: Request): Owner {
  if (!isRecord(body)) return {}
  return typeof body.email === 'string'
    ? { userId: accountByEmail(ctx, body.email)?.id }
    : ownerOfToken(ctx, body.token)
}

export function withFaults(ctx: Context, real: Front): { front: Front; faults: Faults } {
  const lines = new Set<Line>()
  const rules = new Set<Rule>()
  const httpRules = new Set<HttpRule>()
  const refusals = new Set<number[]>()
  const heals = new Set<Heal>()
  const received: { owner: Owner; frame: Frame }[] = []
  const requests: Request[] = []
  const storage = watchDownloads(real.respond)

  const linesOf = (who?: Who) => [...lines].filter((line) => isMeant(line.owner, who))
  const isUnder = ({ url }: Request, path = '/') => url.pathname.startsWith(path)

  function impose<Fault>(active: Set<Fault>, fault: Fault, afterwards?: () => void): Heal {
    const heal = () => {
      heals.delete(heal)
      if (active.delete(fault)) afterwards?.()
    }
    active.add(fault)
    heals.add(heal)
    return heal
  }

  const onFrames = (match: FrameMatch, rule: Rule) =>
    impose<Rule>(rules, (passage) => (matches(match, passage) ? rule(passage) : undefined))

  function holdBack(isHeld: (passage: Passage) => boolean) {
    const held: Record<Passage['toward'], Passage[]> = { client: [], service: [] }
    const keep: Rule = (passage) => {
      if (!isHeld(passage)) return undefined
      held[passage.toward].push(passage)
      return { copies: 0 }
    }
    // Frames to clients go first, or the answers to the other held frames would overtake them.
    return impose(rules, keep, () => {
      for (const passage of [...held.client, ...held.service]) passage.deliver()
    })
  }

  const faults: Faults = {
    drop(who) {
      for (const line of linesOf(who)) line.close()
    },
    blackHole(who) {
      const silenced = linesOf(who)
      return holdBack(({ line }) => silenced.includes(line))
    },
    keepOffline(who) {
      const healLinks = onFrames({ who, toward: 'service' }, ({ line }) => void line.close())
      const cut: HttpRule = (request) =>
        isMeant(ownerOfRequest(ctx, request), who) ? Promise.resolve(null) : undefined
      faults.drop(who)
      return impose(httpRules, cut, healLinks)
    },
    cutRoomSockets(who) {
      const cut = (line: Line) => void (line.roomOwner && isMeant(line.roomOwner, who) && line.close())
      for (const line of [...lines]) cut(line)
      return onFrames({ type: 'join', toward: 'service' }, ({ line }) => cut(line))
    },
    refuseConnections() {
      const tries: number[] = []
      return { tries, heal: impose(refusals, tries) }
    },
    delay: (delayMs, match = {}) => onFrames(match, () => ({ delayMs })),
    hold: (match) => holdBack((passage) => matches(match, passage)),
    repeat: (match) => onFrames(match, () => ({ copies: 2 })),
    lose: (match) => onFrames(match, () => ({ copies: 0 })),
    rewrite: (match, alter) => onFrames(match, ({ frame }) => ({ instead: alter(frame) })),
    refuseSends: (reason, who) =>
      onFrames({ who, toward: 'service' }, ({ line, frame }) => {
        const kind = SEND_TYPE.exec(String(frame.type))?.[1]
        if (!kind) return undefined
        const { toUserId, groupId, channelId, clientNonce } = frame
        line.push(JSON.stringify({ type: `${kind}-rejected`, toUserId, groupId, channelId, clientNonce, reason }))
        return { copies: 0 }
      }),
    hangHttp: (path) =>
      impose<HttpRule>(httpRules, (request) => (isUnder(request, path) ? new Promise(() => {}) : undefined)),
    refuseHttp(path, status, error = '', headers = { 'access-control-allow-origin': '*' }) {
      const reply = { ...refusal(status, error), headers }
      const applies = (request: Request) => request.method !== 'OPTIONS' && isUnder(request, path)
      return impose<HttpRule>(httpRules, (request) => (applies(request) ? Promise.resolve(reply) : undefined))
    },
    breakDownload: (fault) => impose(storage.faults, { ...fault }),
    downloads: () => [...storage.downloads],
    push(frame, who) {
      for (const line of linesOf(who)) line.push(typeof frame === 'string' ? frame : JSON.stringify(frame))
    },
    healAll() {
      for (const heal of heals) heal()
    },
    received: ({ who, type } = {}) =>
      received
        .filter(({ owner, frame }) => isMeant(owner, who) && (type === undefined || frame.type === type))
        .map(({ frame }) => frame),
    requests: (path) => requests.filter((request) => isUnder(request, path)),
  }

  const front: Front = {
    accept() {
      for (const tries of refusals) tries.push(ctx.clock.now())
      const connect = refusals.size === 0 && real.accept()
      if (!connect) return null
      const onReceived = (owner: Owner, frame: Frame) => received.push({ owner, frame })
      return (wire) => openLine({ ctx, wire, connect, lines, rules, onReceived })
    },
    respond(request) {
      requests.push(request)
      return [...httpRules].map((rule) => rule(request)).find(Boolean) ?? storage.respond(request)
    },
  }
  return { front, faults }
}
