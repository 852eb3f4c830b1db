export * from './contact.ts'
export * from './notices.ts'
export * from './signed-out.ts'
