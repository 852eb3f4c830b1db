export { type HolidayWriter, useHolidayWrite } from './use-holiday-write.ts'
export { type NewCalendar, useNewCalendar } from './use-new-calendar.ts'
export { useHolidayCountries } from './use-templates.ts'
