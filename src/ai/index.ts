export * from './consent.ts'
export * from './draft-outcomes.ts'
export * from './places.ts'
export * from './sync.ts'
