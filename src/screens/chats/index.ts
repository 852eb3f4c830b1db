export { DmThreadHost, type DmThreadHostProps } from './dm/DmThreadHost.tsx'
export { GroupThreadHost } from './group-thread.ts'
export * from './secret-thread.ts'
