// Each account's secret identity: its chains of signed rosters, and what the chain rules need to remember.
import { hkIdOf } from '../../shared/secret/keys.ts'
import type {
  HistoryEntry,
  OpenedRoster,
  RecoveryEntry,
  RosterDevice,
  SignedRoster,
} from '../../shared/secret/roster/types.ts'
import type { Context } from '../core/context.ts'
import type { Frozen } from '../store/frozen.ts'
import { storedTable } from '../store/table.ts'

/** The newest roster of the current chain. */
export interface Head {
  version: 1 | 2
  userId: string
  aikPub: string
  epoch: number
  hash: string
  devices: readonly RosterDevice[]
  hk: HistoryEntry | null
  recovery: RecoveryEntry | null
}

export interface Chain {
  aikPub: string
  length: number
  /** The previous chain's signature on this one's first roster. */
  link?: string
}

export type Identity = Frozen<{
  head: Head
  /** Oldest first; the last is the current one. */
  chains: Chain[]
  /** The devices that the current chain has removed. They never come back. */
  removedSdIds: string[]
  everHkIds: string[]
}>

const identities = storedTable<Identity>('secret-identities')
const rosters = storedTable<SignedRoster>('secret-rosters')

const rosterKey = (userId: string, aikPub: string, epoch: number) => `${userId}:${aikPub}:${epoch}`

export const identityOf = (ctx: Context, userId: string): Identity | undefined => identities(ctx).get(userId)

export const headOf = (ctx: Context, userId: string): Head | undefined => identityOf(ctx, userId)?.head

export const rosterAt = (ctx: Context, userId: string, aikPub: string, epoch: number): SignedRoster | undefined =>
  rosters(ctx).get(rosterKey(userId, aikPub, epoch))

export const deviceIn = (roster: Pick<Head, 'devices'> | undefined, sdId: string | undefined) =>
  roster?.devices.find((device) => device.sdId === sdId)

export const hkIdIn = (head: Head | undefined): string | undefined => (head?.hk ? hkIdOf(head.hk.hkPub) : undefined)

/** The devices of the first roster that the second doesn't list. */
export const devicesOnlyIn = (head: Head | undefined, other: Head | undefined): RosterDevice[] =>
  head?.devices.filter(({ sdId }) => !deviceIn(other, sdId)) ?? []

export function asHead(opened: OpenedRoster): Head {
  const { userId, aikPub, epoch, devices } = opened.roster
  const { hk = null, recovery = null } = opened.version === 2 ? opened.roster : {}
  return { version: opened.version, userId, aikPub, epoch, hash: opened.hash, devices, hk, recovery }
}

/** Makes a roster that was judged the account's head. At epoch 1 it starts a new chain. */
export function storeHead(ctx: Context, head: Head, { roster, sig }: SignedRoster, link?: string): void {
  const { userId, aikPub, epoch } = head
  const before = identityOf(ctx, userId)
  const { chains = [], removedSdIds = [], everHkIds = [] } = before ?? {}
  const hkId = hkIdIn(head)
  rosters(ctx).set(rosterKey(userId, aikPub, epoch), { roster, sig })
  identities(ctx).set(userId, {
    head,
    chains:
      epoch === 1
        ? [...chains, { aikPub, length: 1, link }]
        : chains.map((chain) => (chain.aikPub === aikPub ? { ...chain, length: epoch } : chain)),
    removedSdIds: epoch === 1 ? [] : [...removedSdIds, ...devicesOnlyIn(before?.head, head).map(({ sdId }) => sdId)],
    everHkIds: hkId && !everHkIds.includes(hkId) ? [...everHkIds, hkId] : everHkIds,
  })
}
