// The holidays of the world's countries, from the date-holidays package.
import { createRequire } from 'node:module'
import { fileURLToPath } from 'node:url'
import type Holidays from 'date-holidays'
import { DAY_MS } from '../../../shared/days.ts'
import type { HolidayPlace, HolidayTemplateRule } from '../../../shared/frames/index.ts'
import { cutText } from '../../../shared/text.ts'
import { addCalendarDays, calendarDaysOf } from '../../../shared/time/calendar-days.ts'
import { MAX_HOLIDAY_NAME_LEN } from '../../../shared/time/limits.ts'

const LANGUAGE = 'en'

interface Place {
  country: string
  region?: string
}

/**
 * Its data is large, so it loads on first use; with `require`, because a frame is handled in one synchronous step. That
 * takes its ES module: the CommonJS one fails for every country with a holiday of the Chinese calendar.
 */
const library = (): typeof Holidays =>
  createRequire(import.meta.url)(fileURLToPath(import.meta.resolve('date-holidays'))).default

const placesOf = (names: Record<string, string> = {}): HolidayPlace[] =>
  Object.entries(names).map(([code, name]) => ({ code, name }))

export const countries = (): HolidayPlace[] => placesOf(new (library())().getCountries(LANGUAGE))

export const regionsOf = (country: string): HolidayPlace[] => placesOf(new (library())().getStates(country, LANGUAGE))

export const isKnownPlace = ({ country, region }: Place): boolean =>
  countries().some(({ code }) => code === country) &&
  (region === undefined || regionsOf(country).some(({ code }) => code === region))

/** One rule for each holiday of a known place, with its days in these years. A day in lieu counts to its holiday. */
export function templateRules({ country, region }: Place, years: readonly number[]): HolidayTemplateRule[] {
  const source = new (library())({ country, state: region })
  const rules = new Map<string, HolidayTemplateRule>()
  for (const { rule, name, type, date, start, end, substitute } of years.flatMap((year) =>
    source.getHolidays(year, LANGUAGE),
  )) {
    const first = date.slice(0, 10)
    const length = Math.max(1, Math.round((end.getTime() - start.getTime()) / DAY_MS))
    const known = rules.get(rule)
    rules.set(rule, {
      templateKey: rule,
      name: known && substitute ? known.name : cutText(name, MAX_HOLIDAY_NAME_LEN),
      type: known?.type ?? type,
      dayKeys: [...(known?.dayKeys ?? []), ...calendarDaysOf(first, addCalendarDays(first, length - 1))],
    })
  }
  return [...rules.values()]
}
