/*
 * Tests the fields of incoming frames about working time and words the refusals. The checks narrow
 * unknown values by their shape. The refusal functions then judge values that passed, and return a
 * sentence, or undefined when nothing is wrong.
 */
import type { DayBlock, DayBlocks } from '../../shared/frames/index.ts'
import { type DayRange, dayCount, isCalendarDay } from '../../shared/time/calendar-days.ts'
import { MAX_SCHEDULE_NOTE_LEN } from '../../shared/time/limits.ts'
import { type Check, id, listOf, shaped, text, time } from '../core/check.ts'

/** Any finite number: the shared rules then refuse what is out of range, in their own words. */
export const number = time

export const day = (value: unknown): value is string => text(value) && isCalendarDay(value)

export const list = <Item>(check: Check<Item>): Check<readonly Item[]> => listOf(check)

export const dayBlocks = list(shaped<DayBlock>({ startMinute: number, minutes: number }))

/** Without the fields that a client may have added. */
export const copyBlocks = (blocks: DayBlocks): DayBlocks =>
  blocks.map(({ startMinute, minutes }) => ({ startMinute, minutes }))

export const WITH_NONCE = { communityId: id, nonce: id }
export const ON_REQUEST = { communityId: id, requestId: id }
export const DAYS = { communityId: id, fromDay: day, toDay: day }

/**
 * A single day, with both ends equal, is a valid range.
 */
export const rangeRefusal = ({ fromDay, toDay }: DayRange, maxDays: number): string | undefined =>
  toDay < fromDay || dayCount(fromDay, toDay) > maxDays ? `Ask for 1 to ${maxDays} days at a time.` : undefined

/**
 * Counts the trimmed text, as `noteOf` gives it, so spaces at the ends never cause a refusal.
 */
export const noteRefusal = (note = ''): string | undefined =>
  note.trim().length > MAX_SCHEDULE_NOTE_LEN ? `A note is at most ${MAX_SCHEDULE_NOTE_LEN} characters.` : undefined

/**
 * A note of spaces only becomes undefined, the same as no note.
 */
export const noteOf = (note?: string): string | undefined => note?.trim() || undefined

export const badName = (maxLen: number): string => `A name needs 1 to ${maxLen} characters.`

/**
 * Only case is ignored: "Late" equals "late", but "Late " with a space does not.
 */
export const sameName = (a: string, b: string): boolean => a.toLowerCase() === b.toLowerCase()

export const NO_REQUEST = 'That request no longer exists.'
