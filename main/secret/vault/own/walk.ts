// The terms in which a page of the account's own chain is judged.

import { applyRosterPage } from '../../../../shared/secret/pins/apply.ts'
import type { CarriedPin, PageResult, RosterPage, RosterPin } from '../../../../shared/secret/pins/types.ts'
import { aikPub } from '../keys.ts'
import type { SecretAccountRecord } from '../record.ts'

type MaybePin = RosterPin | null | undefined

/** What a page comes to: the record to store, and what the page is told. */
export interface OwnOutcome extends Omit<PageResult, 'pin'> {
  record: SecretAccountRecord
  decertified: boolean
}

/** A walked page on its way through the rules. */
export interface OwnWalk {
  record: SecretAccountRecord
  /** Where the walk began. */
  base: RosterPin | undefined
  /** Where it ended. */
  pin: RosterPin
  needMore: boolean
  /** An AIK that was minted here became this install's own. */
  adopted: boolean
  decertified: boolean
  now: number
}

/** The own pin never follows a change of AIK quietly, as a contact's may. */
export const walkOwn = (userId: string, page: RosterPage, now: number, base?: RosterPin, carried?: CarriedPin) =>
  applyRosterPage(base ?? null, page, now, userId, carried, { quiet: false })

export const isClean = ({ pin, needMore }: Pick<PageResult, 'pin' | 'needMore'>): boolean =>
  pin !== null && !pin.tampered && !needMore

/** Whether the pin is of the AIK that the record holds. */
export const isUnderHeld = (record: SecretAccountRecord, pin: MaybePin): boolean => pin?.aikPub === aikPub(record.aikSk)

/** Whether the account left this AIK for the pin's by valid reset links. */
export const isLinkedFrom = (pin: MaybePin, fromAikPub: string | null): boolean =>
  pin?.pendingChange?.linked === true && pin.pendingChange.fromAikPub === fromAikPub

export const hasId = (devices: RosterPin['devices'], sdId: string): boolean =>
  devices.some((device) => device.sdId === sdId)

export const idsOf = (devices: RosterPin['devices'] = []): string[] => devices.map(({ sdId }) => sdId)

export const askAgain = (record: SecretAccountRecord): OwnOutcome => ({
  record,
  events: [],
  needMore: true,
  decertified: false,
})
