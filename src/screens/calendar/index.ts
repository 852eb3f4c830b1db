export * from './my-calendar.ts'
