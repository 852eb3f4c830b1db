import type { CompanyRecurrence } from '../../frames/index.ts'

/** The fields of every kind of company day at once, so that switching the kind keeps what was entered. */
export interface CompanyDraft {
  kind: CompanyRecurrence['kind']
  month: number
  day: number
  weekday: number
  n: number
  /** Empty while no date is picked. */
  dayKey: string
}

const FRIDAY = 5

/** A new day starts as today's date, with the last Friday ready for the other kind. */
export function companyDraftOf(recurrence: CompanyRecurrence | null, now = Date.now()): CompanyDraft {
  const today = new Date(now)
  return {
    kind: 'fixed',
    month: today.getMonth() + 1,
    day: today.getDate(),
    weekday: FRIDAY,
    n: -1,
    dayKey: '',
    ...recurrence,
  }
}

export function companyRecurrenceOf({ kind, month, day, weekday, n, dayKey }: CompanyDraft): CompanyRecurrence {
  if (kind === 'fixed') return { kind, month, day }
  return kind === 'nth' ? { kind, month, weekday, n } : { kind, dayKey }
}
