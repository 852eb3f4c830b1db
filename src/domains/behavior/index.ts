export { type AppBehavior, useAppBehavior } from './use-app-behavior.ts'
