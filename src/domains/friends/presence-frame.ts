import type { AdvertisedPresence, ClientFrameOf } from '../../../shared/frames/index.ts'

export type PresenceFrame = ClientFrameOf<'set-presence'>

/** A "busy" whose time has run out is advertised as "online". */
export function presenceFrame(
  status: AdvertisedPresence,
  busyUntil: number | null | undefined,
  now: number,
  transfers = false,
): PresenceFrame {
  const type = 'set-presence'
  if (status === 'background' && transfers) return { type, status, transfers }
  if (status !== 'busy' || !busyUntil || busyUntil < 0 || busyUntil === Infinity) return { type, status }
  return busyUntil <= now ? { type, status: 'online' } : { type, status, busyUntil }
}
