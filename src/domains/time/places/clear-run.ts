// Clearing all of one's marks takes several writes, since one may cover only so many days.
import { addCalendarDays, type DayRange, firstDaysOf } from '../../../../shared/time/calendar-days.ts'

export interface ClearRun {
  chunks: readonly DayRange[]
  /** The position of the write in flight. The usual week follows the chunks. */
  step: number
  withPattern: boolean
  trimmed: readonly ('start' | 'end')[]
}

export function chunksOf({ fromDay, toDay }: DayRange, days: number): DayRange[] {
  if (fromDay > toDay) return []
  const first = firstDaysOf({ fromDay, toDay }, days)
  return [first, ...chunksOf({ fromDay: addCalendarDays(first.toDay, 1), toDay }, days)]
}

/** The server's today may be another than ours, so each refused edge gives way by a day, once. Null for other refusals. */
export function trimmedRun(run: ClearRun, refusal: string): ClearRun | null {
  const { chunks, step, trimmed } = run
  const chunk = chunks[step]
  if (!chunk) return null
  const trim = (edge: 'start' | 'end', rest: DayRange) =>
    trimmed.includes(edge)
      ? null
      : {
          ...run,
          trimmed: [...trimmed, edge],
          chunks: rest.fromDay > rest.toDay ? chunks.toSpliced(step, 1) : chunks.with(step, rest),
        }
  if (step === 0 && refusal.includes('last week'))
    return trim('start', { ...chunk, fromDay: addCalendarDays(chunk.fromDay, 1) })
  if (step === chunks.length - 1 && refusal.includes('further ahead'))
    return trim('end', { ...chunk, toDay: addCalendarDays(chunk.toDay, -1) })
  return null
}

export function clearRefusalText(error: string, { step, chunks }: ClearRun): string {
  if (step >= chunks.length)
    return `${error} Your marks are cleared, but your usual week is not — press again to finish.`
  if (step === 0) return error
  return `${error} Part of your marks are cleared (${step} of ${chunks.length} stretches) — press again to finish.`
}
