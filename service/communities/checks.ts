import { mixedMask } from '../../shared/permissions.ts'
import type { Check } from '../core/check.ts'
import { id, listOf, optional, shaped, text } from '../core/check.ts'

export const whole = (value: unknown): value is number => Number.isSafeInteger(value)

/** Bit operations see only 32 bits, so a larger number could hide some. */
export const mask = (value: unknown): value is number => whole(value) && value >= 0 && value < 2 ** 31

export const MASK_SEEN = optional(shaped({ permissions: optional(mask) }))

/** Only what the sender has changed of the mask that it saw, over the stored one. */
export const changedMask = (stored: number, wanted: number, seen: number | undefined): number =>
  seen === undefined ? wanted : mixedMask(seen ^ wanted, wanted, stored)

/** The id of a colour or of a feature. */
export const word = (value: unknown): value is string => text(value) && /^[\w-]{1,32}$/.test(value)

export const ids: Check<readonly string[]> = listOf(id)

export const IN_COMMUNITY = { communityId: id }
export const ON_CHANNEL = { communityId: id, channelId: id }
export const ON_MEMBER = { communityId: id, userId: id }
