// The one device run of this install: approving a new device, or being approved as one.

import { SECRET_PROVISION_TTL_MS } from '../../../shared/secret/limits.ts'
import { demand } from '../../../shared/secret/provisioning/frame.ts'
import type { ApproverRun, NewcomerRun } from '../../../shared/secret/provisioning/hello.ts'
import type { Newcomer } from '../../../shared/secret/provisioning/transcript.ts'
import type { DeviceSecrets } from './record.ts'

export interface ProvenHello extends Newcomer {
  nSdId: string
  transcript: Uint8Array
}

export interface ApprovingRun {
  role: 'approver'
  userId: string
  started: number
  run: ApproverRun
  via: 'scan' | 'code' | 'link' | 'pair'
  /** The own head was a version-2 roster at the start. */
  v2: boolean
  /** The only device that may answer, when its QR was scanned. */
  toSdId?: string
  pair?: { ticket: string }
  /** The session that redeemed the link or the ticket, as the server says. */
  expectFrom?: string
  /** Bad hellos by session. */
  bad: Map<string, number>
  badTotal: number
  hello?: ProvenHello & { from: string }
  asking?: boolean
  consented?: { confKey: Uint8Array }
}

/** The newcomer's dealings with one approving session. */
export interface RunExchange {
  run: NewcomerRun
  transcript: Uint8Array
  /** The approver's numbers, which the person compares. Only in the code flow. */
  approver?: string[]
  at: number
  v2: boolean
}

export interface JoiningRun {
  role: 'newcomer'
  userId: string
  started: number
  secret: Uint8Array
  /** By session. */
  subs: Map<string, RunExchange>
  /** The run began with the approver's QR. It has one exchange, with whichever session answers. */
  scanned: boolean
  /** Fresh device keys, which reach the record only with an adopted key frame. */
  takeover?: DeviceSecrets
}

type VaultRun = ApprovingRun | JoiningRun
type RunOf<Role> = Extract<VaultRun, { role: Role }>

const hasRole = <Role extends VaultRun['role']>(run: VaultRun | null, role: Role): run is RunOf<Role> =>
  run?.role === role

const secretsOf = (open: VaultRun) =>
  open.role === 'approver'
    ? [open.run.eph.sk, open.run.secret, open.consented?.confKey]
    : [open.secret, ...[...open.subs.values()].map(({ run }) => run.eph.sk)]

/**
 * `end` doesn't wait for the vault's turn, and a frame made from zeroed secrets opens for anyone. So a task takes the
 * run from here, or asks `holds`, after its last wait.
 */
export class RunSlot {
  readonly #now: () => number
  #open: VaultRun | null = null

  constructor(now: () => number) {
    this.#now = now
  }

  open(run: VaultRun): void {
    this.end()
    this.#open = run
  }

  end(): void {
    if (this.#open) for (const secret of secretsOf(this.#open)) secret?.fill(0)
    this.#open = null
  }

  holds(run: VaultRun): boolean {
    return this.#open === run
  }

  /** Leaves a run alone that has replaced this one. */
  endIfOpen(run: VaultRun): void {
    if (this.holds(run)) this.end()
  }

  isOver(since: number): boolean {
    return this.#now() - since > SECRET_PROVISION_TTL_MS
  }

  /** Whatever its age. */
  find<Role extends VaultRun['role']>(role: Role): RunOf<Role> | null {
    const open = this.#open
    return hasRole(open, role) ? open : null
  }

  ensureInTime(since: number): void {
    const isOver = this.isOver(since)
    if (isOver) this.end()
    demand(!isOver, 'run timed out')
  }

  live<Role extends VaultRun['role']>(role: Role): RunOf<Role> {
    const run = this.find(role)
    demand(run, 'no run')
    this.ensureInTime(run.started)
    return run
  }
}
