/*
 * Keeps one pump for the worker's lifetime, so its port and reader outlast a message.
 */
import { createPump, type PumpOrder } from './pump.ts'

const obey = createPump()
addEventListener('message', ({ data }: MessageEvent<PumpOrder>) => obey(data))
