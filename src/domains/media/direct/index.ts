export { useDirectSync } from './direct-sync.ts'
export {
  type DirectWho,
  directCountdownUntil,
  directDeliveryLine,
  directLineSpoken,
  directTileCopy,
  messageView,
} from './texts.ts'
export { useDirectClock } from './use-direct-clock.ts'
