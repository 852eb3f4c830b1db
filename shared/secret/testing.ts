// For tests: devices, identities and correctly signed roster chains. Every value is immutable, so a fork is simply
// two successors of one chain.

import { b64u } from './bytes.ts'
import type { ResetLink } from './history/links.ts'
import type { SecretDeviceKeys } from './keys.ts'
import { aikPubOf, generateAik, generateHk, generateSecretDeviceKeys, hkFromSecret } from './keys.ts'
import type { SecretPlatform } from './platform.ts'
import { signResetLink } from './roster/account-signatures.ts'
import { openAnyRoster, rosterDeviceOf, signRoster, signRosterV2 } from './roster/signed.ts'
import {
  type OpenedRoster,
  type RecoveryEntry,
  type SecretRoster,
  type SecretRosterV2,
  type SignedRoster,
  VIA,
  ZERO_HASH_B64,
} from './roster/types.ts'

const ADDED_AT = 1_700_000_000_000

export interface TestDevice extends SecretDeviceKeys {
  label: string
  platform: SecretPlatform
}

export interface TestHk {
  sk: Uint8Array
  hkPub: string
  hkId: string
}

/** One AIK's chain. */
export interface TestChain {
  userId: string
  aikSk: Uint8Array
  aikPub: string
  /** Oldest first, as a page serves them. */
  entries: SignedRoster[]
  head: OpenedRoster
  /** As a page names the newest roster. */
  current: { aikPub: string; epoch: number; hash: string }
  /** The devices that the head lists, in the order of their joining. */
  devices: TestDevice[]
  /** Every history key of the account, oldest first; the head lists the last. */
  hks: TestHk[]
  /** The link that led into this chain. */
  link?: ResetLink
}

interface ChainChange {
  add?: TestDevice[]
  remove?: TestDevice[]
  /** New keys, or null to remove the entry. Version 2 only. */
  recovery?: Pick<RecoveryEntry, 'recPub' | 'recAuthPub'> | null
  /** By default the history key rotates only where the rules demand it. */
  rotate?: boolean
}

export const makeDevice = (label = 'Laptop', platform: SecretPlatform = 'desktop'): TestDevice => ({
  ...generateSecretDeviceKeys(),
  label,
  platform,
})

export function makeHk(sk = generateHk()): TestHk {
  return { sk, ...hkFromSecret(sk) }
}

export function makeIdentity(userId: string): Pick<TestChain, 'userId' | 'aikSk' | 'aikPub'> {
  const aikSk = generateAik()
  return { userId, aikSk, aikPub: b64u(aikPubOf(aikSk)) }
}

export const deviceEntry = (device: TestDevice, addedEpoch: number, via?: number) => ({
  ...rosterDeviceOf(device, device.label, device.platform, ADDED_AT, addedEpoch),
  ...(via !== undefined && { via }),
})

/** Signs any roster that the format accepts, also one that breaks a chain rule. */
export function appendRoster(
  chain: Omit<TestChain, 'head' | 'current'>,
  roster: SecretRoster | SecretRosterV2,
): TestChain {
  const signed = 'hk' in roster ? signRosterV2(roster, chain.aikSk) : signRoster(roster, chain.aikSk)
  const head = openAnyRoster(signed)
  const current = { aikPub: roster.aikPub, epoch: roster.epoch, hash: head.hash }
  return { ...chain, entries: [...chain.entries, signed], head, current }
}

export function headV2({ head }: TestChain): { roster: SecretRosterV2; hash: string } {
  if (head.version !== 2) throw new Error('the chain is still version 1')
  return head
}

const NO_FLAGS = { linkedStart: false, restoredStart: false }

const nextPlace = ({ current }: TestChain) => ({ epoch: current.epoch + 1, prevHash: current.hash })

export function startChain(userId: string, { version = 1, device = makeDevice() } = {}): TestChain {
  const identity = makeIdentity(userId)
  const start = { userId, aikPub: identity.aikPub, epoch: 1, prevHash: ZERO_HASH_B64 }
  const chain = { ...identity, entries: [], devices: [device], hks: [] }
  if (version === 1) return appendRoster(chain, { ...start, devices: [deviceEntry(device, 1)] })
  const hk = makeHk()
  const entries = { hk: { hkPub: hk.hkPub, hkEpoch: 1 }, recovery: null }
  const roster = { ...start, ...NO_FLAGS, devices: [deviceEntry(device, 1, VIA.first)], ...entries }
  return appendRoster({ ...chain, hks: [hk] }, roster)
}

export function upgradeChain(chain: TestChain): TestChain {
  const hk = makeHk()
  const place = nextPlace(chain)
  const devices = chain.head.roster.devices.map((device) => ({ ...device, via: VIA.legacy }))
  const entries = { hk: { hkPub: hk.hkPub, hkEpoch: place.epoch }, recovery: null }
  const roster = { ...chain.head.roster, ...place, ...NO_FLAGS, devices, ...entries }
  return appendRoster({ ...chain, hks: [...chain.hks, hk] }, roster)
}

/** The next roster, in the head's version. */
export function extendChain(chain: TestChain, change: ChainChange = {}): TestChain {
  const { add = [], remove = [] } = change
  const { head } = chain
  const place = nextPlace(chain)
  const stays = (device: { sdId: string }) => !remove.some(({ sdId }) => sdId === device.sdId)
  const added = add.map((device) => deviceEntry(device, place.epoch, head.version === 2 ? VIA.code : undefined))
  const devices = [...head.roster.devices.filter(stays), ...added]
  const next = { ...chain, devices: [...chain.devices.filter(stays), ...add] }
  if (head.version === 1) return appendRoster(next, { ...head.roster, ...place, devices })

  const recovery =
    change.recovery === undefined
      ? head.roster.recovery
      : change.recovery && { ...change.recovery, recAddedAt: ADDED_AT, recAddedEpoch: place.epoch }
  const roster = { ...head.roster, ...place, ...NO_FLAGS, devices, recovery }
  if (devices.length === 0) return appendRoster(next, { ...roster, hk: null })
  const mustRotate = remove.length > 0 || (head.roster.recovery !== null && change.recovery !== undefined)
  if (!(change.rotate ?? mustRotate)) return appendRoster(next, roster)
  const hk = makeHk()
  return appendRoster(
    { ...next, hks: [...chain.hks, hk] },
    { ...roster, hk: { hkPub: hk.hkPub, hkEpoch: place.epoch } },
  )
}

/** The new chain, with the old AIK's link to its start. */
export function linkChains(from: TestChain, to: TestChain): TestChain & { link: ResetLink } {
  const toRosterHash = openAnyRoster(to.entries[0]).hash
  const linkSig = signResetLink(from.aikSk, from.userId, to.aikPub, toRosterHash)
  return { ...to, link: { fromAikPub: from.aikPub, toAikPub: to.aikPub, toRosterHash, linkSig } }
}

/** A linked start under a new AIK, which carries the kept devices and the recovery entry. */
export function linkedReset(chain: TestChain, keep = chain.devices): TestChain & { link: ResetLink } {
  const { roster, hash } = headV2(chain)
  const identity = makeIdentity(chain.userId)
  const hk = makeHk()
  const carried = roster.devices.filter((device) => keep.some(({ sdId }) => sdId === device.sdId))
  const start: SecretRosterV2 = {
    ...roster,
    aikPub: identity.aikPub,
    epoch: 1,
    prevHash: hash,
    linkedStart: true,
    restoredStart: false,
    devices: carried.map((device) => ({ ...device, addedEpoch: 1 })),
    hk: { hkPub: hk.hkPub, hkEpoch: 1 },
    recovery: roster.recovery && { ...roster.recovery, recAddedEpoch: 1 },
  }
  return linkChains(chain, appendRoster({ ...identity, entries: [], devices: keep, hks: [...chain.hks, hk] }, start))
}
