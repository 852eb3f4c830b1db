// Reads the chains before the restored one, newest first, to learn which history keys and devices they listed.
// Whatever is wrong or missing only ends the walk: what an unread chain listed is then not accepted.

import { orNull } from '../../../../shared/secret/error.ts'
import { hkIdOf } from '../../../../shared/secret/keys.ts'
import { SECRET_LINKS_MAX, SECRET_PIN_HASHES_MAX } from '../../../../shared/secret/limits.ts'
import { heldRosterOf } from '../../../../shared/secret/pins/held.ts'
import { sdIdsOf } from '../../../../shared/secret/pins/start.ts'
import { emptyPin } from '../../../../shared/secret/pins/stored.ts'
import {
  type ChainLink,
  type HeldRoster,
  isChainLink,
  type PinAsk,
  type RosterPage,
  type RosterPin,
} from '../../../../shared/secret/pins/types.ts'
import { verifyResetLink } from '../../../../shared/secret/roster/account-signatures.ts'
import { openAnyRoster } from '../../../../shared/secret/roster/signed.ts'
import type { OpenedRoster } from '../../../../shared/secret/roster/types.ts'

export interface ChainStart {
  hash: string
  prevHash: string
  linked: boolean
  carried: ReadonlySet<string>
  /** The server's word on the reset link into this chain. It is verified once the chain before is read. */
  inbound?: ChainLink
}

export interface EarlierChains {
  /** Oldest first. */
  held: readonly HeldRoster[]
  /** The oldest of them has no chain before it. */
  complete: boolean
}

export interface BackWalk {
  /** The start that the chain being read must lead to, and the link to it. */
  want: ChainStart & { inbound: ChainLink }
  /** The chain being read, as far as it was served. */
  read: RosterPin
  start?: ChainStart
  held: readonly HeldRoster[]
}

export type BackStep = { back: BackWalk; ask: PinAsk } | EarlierChains

export const entriesOf = ({ entries }: RosterPage): readonly unknown[] => (Array.isArray(entries) ? entries : [])

export function chainStartOf(opened: OpenedRoster, { inbound }: RosterPage): ChainStart {
  const { hash, roster } = opened
  const linked = opened.version === 2 && opened.roster.linkedStart
  const leadsHere = linked && isChainLink(inbound) && inbound.toAikPub === roster.aikPub
  return { hash, prevHash: roster.prevHash, linked, carried: sdIdsOf(roster), ...(leadsHere && { inbound }) }
}

/** Goes on to the chain before this start, when there is one to ask for. */
export function walkBackFrom(start: ChainStart, userId: string, held: readonly HeldRoster[] = []): BackStep {
  const { inbound } = start
  if (!inbound || held.length >= SECRET_LINKS_MAX) return { held, complete: !start.linked }
  const back = { want: { ...start, inbound }, read: emptyPin(userId, inbound.fromAikPub, 0), held }
  return { back, ask: { aikPub: inbound.fromAikPub, sinceEpoch: 0 } }
}

const isNext = (read: RosterPin, { roster }: OpenedRoster) =>
  roster.aikPub === read.aikPub &&
  roster.epoch === read.epoch + 1 &&
  roster.epoch <= SECRET_PIN_HASHES_MAX &&
  (read.epoch === 0 || roster.prevHash === read.rosterHash)

function readOn(read: RosterPin, opened: OpenedRoster): RosterPin {
  const { epoch, devices } = opened.roster
  const listed = sdIdsOf(opened.roster)
  const gone = read.devices
    .filter(({ sdId }) => !listed.has(sdId))
    .map((device) => ({ ...device, removedEpoch: epoch }))
  const hkId = opened.version === 2 && opened.roster.hk ? [hkIdOf(opened.roster.hk.hkPub)] : []
  const hkIds = [...new Set([...(read.hkIds ?? []), ...hkId])]
  return { ...read, epoch, rosterHash: opened.hash, devices, removed: [...read.removed, ...gone], hkIds }
}

const leadsTo = ({ prevHash, hash, inbound }: BackWalk['want'], { userId, aikPub, rosterHash }: RosterPin) =>
  rosterHash === prevHash && verifyResetLink(inbound.link, userId, aikPub, inbound.toAikPub, hash)

export function backWalkPage(back: BackWalk, page: RosterPage): BackStep {
  const { want, held } = back
  const stop = { held, complete: false }
  let { read, start } = back
  if (page.chainAikPub !== read.aikPub) return stop
  for (const entry of entriesOf(page)) {
    const opened = orNull(() => openAnyRoster(entry, read.userId))
    if (!opened || !isNext(read, opened)) return stop
    start ??= chainStartOf(opened, page)
    read = readOn(read, opened)
  }
  if (!start) return stop
  if (page.more) return { back: { want, read, start, held }, ask: { aikPub: read.aikPub, sinceEpoch: read.epoch } }
  if (!leadsTo(want, read)) return stop
  return walkBackFrom(start, read.userId, [heldRosterOf(read, want.carried, true), ...held])
}
