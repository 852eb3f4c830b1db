import type { Domain } from '../core/domain.ts'
import { callRooms } from './admission.ts'
import { callbacks } from './callbacks.ts'
import { directCalls } from './direct.ts'
import { groupCalls } from './group-calls.ts'
import { rings } from './rings.ts'

export const CALL_DOMAINS: readonly Domain[] = [callRooms, rings, directCalls, groupCalls, callbacks]
