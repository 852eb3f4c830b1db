import type { WorkPatternEntry } from '../../../shared/frames/index.ts'
import type { WorkDay, WorkOffice } from '../../../shared/time/work-location.ts'
import type { Context } from '../../core/context.ts'
import { storedTable } from '../../store/table.ts'
import { companyRows, type OfCompany, personRows, type Who } from '../tables.ts'

export const offices = companyRows(storedTable<WorkOffice & OfCompany>('work-offices'))
/** By person and day. */
export const markedDays = personRows(storedTable<Who & { dayKey: string; marks: WorkDay }>('work-marks'))
/** By person. */
export const usualWeeks = personRows(storedTable<Who & { days: readonly WorkPatternEntry[] }>('work-patterns'))

export const officesOf = (ctx: Context, company: OfCompany): WorkOffice[] =>
  offices.inCompany(ctx, company).map(({ id, name, zone }) => ({ id, name, zone }))

/** Marks at a deleted office stay as they are, and are read as marks at an office without a name. */
export const liveOfficeIds = (ctx: Context, company: OfCompany): Set<string> =>
  new Set(officesOf(ctx, company).map(({ id }) => id))

export const NO_OFFICE = 'That office no longer exists.'
