export * from './notices.ts'
export * from './signed-out.ts'
