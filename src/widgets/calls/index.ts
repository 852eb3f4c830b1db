export * from './rail-call.ts'
