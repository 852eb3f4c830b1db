export * from './mini-view-anchors.ts'
export * from './rail-call.ts'
