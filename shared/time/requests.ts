// The states and the age of a request, for leave or for a change of hours.
import { DAY_MS } from '../days.ts'
import { plural } from '../text.ts'

/** "cancelled" is a withdrawn request, or leave that its member cancelled; "reversed" is leave that a manager undid. */
const REQUEST_STATES = ['pending', 'approved', 'declined', 'cancelled', 'reversed'] as const

export type RequestState = (typeof REQUEST_STATES)[number]

const HAS_BEEN = {
  approved: 'already been approved',
  declined: 'already been declined',
  cancelled: 'been cancelled',
  reversed: 'been undone',
}

const DONE = { approve: 'approved', decline: 'declined', cancel: 'cancelled' }

/** A state of a newer server reads as closed. */
export const parseRequestState = (value: unknown): RequestState =>
  REQUEST_STATES.find((state) => state === value) ?? 'cancelled'

export const transitionRefusal = (state: RequestState, action: keyof typeof DONE): string | null =>
  state === 'pending' ? null : `This request has ${HAS_BEEN[state]} and cannot be ${DONE[action]}.`

export const requestAgeDays = (createdAt: number, now: number): number =>
  Math.max(0, Math.floor((now - createdAt) / DAY_MS))

export const askedPhrase = (ageDays: number): string =>
  ageDays === 0 ? 'asked today' : `asked ${plural(ageDays, 'day')} ago`
