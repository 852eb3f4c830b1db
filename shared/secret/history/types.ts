/** Stored as JSON in the account record. Secrets are base64url. */
export interface HistoryKeyRing {
  current: { hkId: string; sk: string } | null
  /** Every other key, by its id. */
  cache: Record<string, string>
  /** By bundle digest: whether entries had to wait, and the listing's length and completeness at that time. */
  opened: Record<string, { notYet: boolean; at: number; complete: boolean }>
  /** By key id: the bundles that were served under it at the last try. */
  tried: Record<string, { digests: string[]; notYet: boolean }>
  judgedPublisher: string[]
  acked: string[]
}

/** The history keys that the account's verified chain listed, oldest first. */
export interface HkListing {
  order: readonly string[]
  /** No key is missing from `order`. */
  complete: boolean
}

export interface ServedBundle {
  madeBySdId: string
  bundle: string
  /** It came with the roster that listed the key. */
  fromPublish: boolean
}

/** An earlier key under which the server still keeps the bundles of `makers`. */
export interface RetainedHk {
  hkId: string
  makers: string[]
  ackedByYou: boolean
}

/** A retained bundle that the server let go. */
export interface EvictedBundle {
  hkId: string
  makerSdId: string
}

export interface RetainedListing {
  retained: RetainedHk[]
  evicted?: EvictedBundle[]
}

export type RingAsk =
  | { kind: 'retained' }
  | { kind: 'bundles'; hkId: string }
  | { kind: 'put'; hkId: string; bundle: string | null; acks: string[] }

/** Anything but what was asked for means that it could not be fetched. */
export type RingAnswer = RetainedListing | ServedBundle[] | string | null | undefined

export interface RingPassContext {
  userId: string
  mySdId: string
  head: { hkId: string; hkPub: string } | null
  listing: HkListing
  /** False during a restore, before the device is on the roster. */
  canPut: boolean
}

export interface RingPassResult {
  ring: HistoryKeyRing
  /** Work is left for a later pass. */
  outstanding: boolean
  evictedUnacked: EvictedBundle[]
  acked: string[]
  openedRetained: string[]
  incomplete: boolean
}
