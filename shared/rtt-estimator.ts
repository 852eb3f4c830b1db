const MAX_OUTSTANDING = 8
const MAX_SAMPLE_MS = 30_000 // a longer one measured a sleep, not the link
const GAIN = 1 / 8
const PROBE_MIN_MS = 3000
const PROBE_MAX_MS = 12_000
const PROBE_SLACK_MS = 2000

/** How long to wait for an answer on a link with this round trip. */
export function probeDeadlineMs(srttMs: number | null): number {
  if (srttMs === null) return PROBE_MIN_MS
  return Math.min(PROBE_MAX_MS, Math.max(PROBE_MIN_MS, 2 * srttMs + PROBE_SLACK_MS))
}

/** The smoothed round trip of a link whose pongs don't say which ping they answer. It outlives the link's sockets. */
export class RttEstimator {
  /** When the pings that still wait for a pong were written, oldest first. */
  private outstanding: number[] = []
  private srtt: number | null = null

  get srttMs(): number | null {
    return this.srtt === null ? null : Math.round(this.srtt)
  }

  probeDeadlineMs(): number {
    return probeDeadlineMs(this.srttMs)
  }

  newSocket(): void {
    this.outstanding = []
  }

  pingSent(now: number): void {
    this.outstanding = [...this.outstanding, now].slice(-MAX_OUTSTANDING)
  }

  pong(now: number): void {
    const roundTrips = this.outstanding.map((sentAt) => now - sentAt)
    const answered = this.likeliest(roundTrips)
    const sample = roundTrips[answered]
    if (sample === undefined) return
    this.outstanding = this.outstanding.slice(answered + 1)
    if (sample < 0 || sample > MAX_SAMPLE_MS) return
    this.srtt = this.srtt === null ? sample : this.srtt + (sample - this.srtt) * GAIN
  }

  /** Pairing by the estimate stays right when a pong is lost, and when the round trip outlasts the ping interval. */
  private likeliest(roundTrips: number[]): number {
    const { srtt } = this
    if (srtt === null) return 0
    const distances = roundTrips.map((roundTrip) => Math.abs(roundTrip - srtt))
    return distances.indexOf(Math.min(...distances))
  }
}
