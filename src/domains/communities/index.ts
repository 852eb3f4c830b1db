export * from './invite-context.ts'
export * from './postable.ts'
export * from './sync.ts'
