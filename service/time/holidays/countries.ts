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

/** By their everyday names: "Morocco" is looked for under M. */
export function countries(): HolidayPlace[] {
  const names = new Intl.DisplayNames([LANGUAGE], { type: 'region', fallback: 'none' })
  const listed = placesOf(new (library())().getCountries(LANGUAGE))
  return listed.map(({ code, name }) => ({ code, name: names.of(code) ?? name }))
}

export const regionsOf = (country: string): HolidayPlace[] => placesOf(new (library())().getStates(country, LANGUAGE))

export const isKnownPlace = ({ country, region }: Place): boolean =>
  countries().some(({ code }) => code === country) &&
  (region === undefined || regionsOf(country).some(({ code }) => code === region))

/** Someone who works until noon isn't off for the day, so the company decides about it. */
const PART_OF_DAY = 'optional'

/** One rule for each holiday of a known place, with its days in these years. A day in lieu counts to its holiday. */
export function templateRules({ country, region }: Place, years: readonly number[]): HolidayTemplateRule[] {
  const source = new (library())({ country, state: region })
  const rules = new Map<string, HolidayTemplateRule>()
  for (const { rule, name, type, date, start, end, substitute } of years.flatMap((year) =>
    source.getHolidays(year, LANGUAGE),
  )) {
    const first = date.slice(0, 10)
    const lengthMs = end.getTime() - start.getTime()
    const length = Math.max(1, Math.round(lengthMs / DAY_MS))
    const known = rules.get(rule)
    const isShort = lengthMs <= DAY_MS / 2 || known?.type === PART_OF_DAY
    rules.set(rule, {
      templateKey: rule,
      name: known && substitute ? known.name : cutText(name, MAX_HOLIDAY_NAME_LEN),
      type: isShort && type === 'public' ? PART_OF_DAY : (known?.type ?? type),
      dayKeys: [...(known?.dayKeys ?? []), ...calendarDaysOf(first, addCalendarDays(first, length - 1))],
    })
  }
  return [...rules.values()]
}
