// Turns the connections' running counters into rates and a rating for each member.
import type { Clock } from '../../../../shared/clock.ts'
import type { ByKey } from '../../../ground/state/records.ts'
import { type MeshConnection, type PeerStatsSample, type QualityRating, rateQuality } from '../mesh/index.ts'

export interface PeerQuality {
  rtt: number | null
  /** Of the packets of the last interval; null when it counted none. */
  lossPct: number | null
  /** Inbound. */
  kbps: number
  rating: QualityRating
  targetKbps: number | null
  availKbps: number | null
  qualityLimitation: string | null
  rxCodec: string | null
  rxHardware: boolean | null
  txCodec: string | null
  txHardware: boolean | null
}

/**
 * The pause is counted from the end of one collection to the start of the next, so a real interval
 * is SAMPLE_PAUSE_MS plus the time collecting took. Rates therefore use measured time and not this
 * constant.
 */
const FIRST_SAMPLE_MS = 1500
const SAMPLE_PAUSE_MS = 2000

const toKbps = (bps: number | null) => (bps === null ? null : Math.round(bps / 1000))

/**
 * The counters are running totals, so a rate is the difference of two samples over the time
 * between them. Bits per millisecond equal kilobits per second: 1,000,000 bytes in 2000 ms are
 * 8,000,000 / 2000 = 4000 kbps.
 */
function ratesOf(sample: PeerStatsSample, before: PeerStatsSample | undefined, intervalMs: number) {
  // A counter that went backwards belongs to a fresh connection, and subtracting would give
  // negative rates. Such a sample only serves as the baseline for the next one.
  const startedOver =
    !before || sample.bytesReceived < before.bytesReceived || sample.packetsReceived < before.packetsReceived
  if (startedOver) return { kbps: 0, lossPct: null }
  // The loss count may fall when late packets turn up; from 105 to 100 counts as 0 lost, not -5.
  const lost = Math.max(0, sample.packetsLost - before.packetsLost)
  // With 100 lost and 900 received, 1000 were counted and the loss is 10 %.
  const counted = lost + sample.packetsReceived - before.packetsReceived
  return {
    kbps: intervalMs > 0 ? Math.round(((sample.bytesReceived - before.bytesReceived) * 8) / intervalMs) : 0,
    lossPct: counted > 0 ? (lost / counted) * 100 : null,
  }
}

function qualityOf(sample: PeerStatsSample, before: PeerStatsSample | undefined, intervalMs: number): PeerQuality {
  const rates = ratesOf(sample, before, intervalMs)
  return {
    ...rates,
    rtt: sample.rtt,
    rating: rateQuality(sample.rtt, rates.lossPct),
    targetKbps: toKbps(sample.targetBitrate),
    availKbps: toKbps(sample.availableOutgoingBitrate),
    qualityLimitation: sample.qualityLimitationReason,
    rxCodec: sample.inboundVideoCodec,
    rxHardware: sample.powerEfficientDecoder,
    txCodec: sample.outboundVideoCodec,
    txHardware: sample.powerEfficientEncoder,
  }
}

/** Returns the function that stops the meter. Samples never overlap. */
export function startQualityMeter(
  mesh: Pick<MeshConnection, 'collectStats'>,
  clock: Clock,
  publish: (quality: ByKey<PeerQuality>) => void,
): () => void {
  // The zero time never reaches a rate, because with no earlier samples each member takes the
  // first-sample path.
  let baseline = { samples: new Map<string, PeerStatsSample>(), at: 0 }
  let isStopped = false
  let cancel = clock.after(FIRST_SAMPLE_MS, measure)

  async function measure() {
    const samples = await mesh.collectStats()
    // The meter may be stopped while the stats are being collected. Without this check it would
    // schedule another round and publish after its end.
    if (isStopped) return
    const before = baseline
    baseline = { samples, at: clock.monotonic() }
    const intervalMs = baseline.at - before.at
    // Scheduled before publishing, so that a publish that stops the meter also cancels this timer.
    cancel = clock.after(SAMPLE_PAUSE_MS, measure)
    publish(
      Object.fromEntries([...samples].map(([id, now]) => [id, qualityOf(now, before.samples.get(id), intervalMs)])),
    )
  }

  return () => {
    isStopped = true
    cancel()
  }
}
