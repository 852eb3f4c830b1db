// A roster is an account's signed list of devices at one epoch of its chain. Keys and hashes are base64url.

import type { SecretPlatform } from '../platform.ts'

export const ROSTER_VERSION = 1
export const ROSTER_V2_VERSION = 2
/** The `prevHash` of a chain that starts without a predecessor. */
export const ZERO_HASH_B64 = 'A'.repeat(43)

/** How a device entered. Code 6 is accepted, and nothing writes it. */
export const VIA = { legacy: 0, first: 1, scan: 2, code: 3, link: 4, pair: 5, recovery: 7 } as const
export const VIA_MAX = 7

export interface RosterDevice {
  sdId: string
  xPub: string
  edPub: string
  label: string
  platform: SecretPlatform
  addedAt: number
  addedEpoch: number
  /** In every version-2 roster, and in no other. */
  via?: number
}

export interface HistoryEntry {
  hkPub: string
  hkEpoch: number
}

export interface RecoveryEntry {
  recPub: string
  recAuthPub: string
  recAddedAt: number
  recAddedEpoch: number
}

export interface SecretRoster {
  userId: string
  aikPub: string
  epoch: number
  prevHash: string
  devices: readonly RosterDevice[]
}

export interface SecretRosterV2 extends SecretRoster {
  linkedStart: boolean
  restoredStart: boolean
  hk: HistoryEntry | null
  recovery: RecoveryEntry | null
}

/** A roster as it travels and is stored. */
export interface SignedRoster {
  roster: string
  sig: string
}

export interface Opened<Roster> {
  roster: Roster
  bytes: Uint8Array
  hash: string
}

export type OpenedRoster = ({ version: 1 } & Opened<SecretRoster>) | ({ version: 2 } & Opened<SecretRosterV2>)
