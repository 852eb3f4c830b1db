export { NS_TIERS, type NsMode } from './modes.ts'
