export * from './community-calendar.ts'
export * from './my-calendar.ts'
