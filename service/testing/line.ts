// One client's connection, with the active faults applied to its frames.
import type { Clock } from '../../shared/clock.ts'
import { isRecord, parseJson } from '../../shared/json.ts'
import { loginByToken, logins } from '../accounts/logins.ts'
import type { Context } from '../core/context.ts'
import type { Link, Wire } from '../core/gateway.ts'

/** A user id for all of a person's connections, or a session id for one device. Left out, it means everyone. */
export type Who = string

export type Frame = Record<string, unknown>

export interface Owner {
  userId?: string
  sessionId?: string
}

export interface Line extends Link {
  /** The owner of the token in the hello, also after that login has ended. */
  owner: Owner
  /** Set in place of `owner` for a room socket, so that a fault meant for someone's gateway spares their call. */
  roomOwner?: Owner
  /** Sends to the client, bypassing every fault. */
  push(text: string): void
}

/** One frame on its way, in either direction. */
export interface Passage {
  line: Line
  toward: 'client' | 'service'
  frame: Frame
  deliver(): void
}

/** Returns what happens to a frame, or undefined when the rule doesn't apply. */
export type Rule = (passage: Passage) => { copies?: number; delayMs?: number; instead?: Frame } | undefined

export const isMeant = (owner: Owner, who?: Who): boolean =>
  who === undefined || who === owner.userId || who === owner.sessionId

export function ownerOfToken(ctx: Context, token: unknown): Owner {
  const login = typeof token === 'string' ? loginByToken(ctx, token) : undefined
  return { userId: login?.userId, sessionId: login?.id }
}

function ownerOfSession(ctx: Context, sessionId: unknown): Owner {
  const login = typeof sessionId === 'string' ? logins(ctx).get(sessionId) : undefined
  return { userId: login?.userId, sessionId: login?.id }
}

function frameOf(text: string): Frame {
  const parsed = parseJson(text)
  return isRecord(parsed) ? parsed : {}
}

/** One direction of a line: its frames keep their order. */
function createLane(clock: Clock) {
  const waiting: { due: boolean; run(): void; cancel?(): void }[] = []
  const drain = () => {
    while (waiting[0]?.due) waiting.shift()?.run()
  }
  return {
    add(delayMs: number, run: () => void) {
      const entry: (typeof waiting)[number] = { due: delayMs === 0, run }
      waiting.push(entry)
      if (entry.due) return drain()
      entry.cancel = clock.after(delayMs, () => {
        entry.due = true
        drain()
      })
    },
    clear() {
      for (const entry of waiting.splice(0)) entry.cancel?.()
    },
  }
}

interface LineOptions {
  ctx: Context
  wire: Wire
  connect(wire: Wire): Link
  /** Holds the line for as long as it is open. */
  lines: Set<Line>
  rules: Set<Rule>
  onReceived(owner: Owner, frame: Frame): void
}

export function openLine({ ctx, wire, connect, lines, rules, onReceived }: LineOptions): Line {
  const lanes = { client: createLane(ctx.clock), service: createLane(ctx.clock) }

  function pass(toward: Passage['toward'], frame: Frame, arrive: (instead?: Frame) => void) {
    const deliver = (instead?: Frame) => {
      if (lines.has(line)) arrive(instead)
    }
    const fates = [...rules].flatMap((rule) => rule({ line, toward, frame, deliver }) ?? [])
    const copies = fates.reduce((count, fate) => count * (fate.copies ?? 1), 1)
    const delayMs = fates.reduce((sum, fate) => sum + (fate.delayMs ?? 0), 0)
    const instead = fates.findLast((fate) => fate.instead)?.instead
    for (let copy = 0; copy < copies && lines.has(line); copy++) lanes[toward].add(delayMs, () => deliver(instead))
  }

  const link = connect({
    send: (text) =>
      pass('client', rules.size > 0 ? frameOf(text) : {}, (instead) =>
        wire.send(instead ? JSON.stringify(instead) : text),
      ),
    close() {
      lines.delete(line)
      lanes.client.clear()
      lanes.service.clear()
      wire.close()
    },
  })

  const line: Line = {
    owner: {},
    push: (text) => wire.send(text),
    close: link.close,
    receive(text) {
      const frame = frameOf(text)
      if (frame.type === 'hello' && !line.owner.userId) line.owner = ownerOfToken(ctx, frame.sessionToken)
      if (frame.type === 'join') line.roomOwner = ownerOfSession(ctx, frame.sessionId)
      pass('service', frame, () => {
        onReceived(line.owner, frame)
        link.receive(text)
      })
    },
  }
  lines.add(line)
  return line
}
