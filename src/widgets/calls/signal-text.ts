/** What is known of the link to one member. Null is unknown. */
export interface SignalFacts {
  rating: 'good' | 'ok' | 'poor'
  rtt: number | null
  lossPct: number | null
  kbps: number
  targetKbps: number | null
  availKbps: number | null
  qualityLimitation: string | null
  rxCodec: string | null
  txCodec: string | null
  rxHardware: boolean | null
  txHardware: boolean | null
}

const RATINGS = { good: 'Good connection', ok: 'Decent connection', poor: 'Poor connection' }

const joined = (parts: (string | false)[]) => parts.filter(Boolean).join(' · ')

export const signalText = ({ rating, rtt, lossPct }: SignalFacts) =>
  joined([RATINGS[rating], rtt !== null && `${rtt} ms`, lossPct !== null && `${lossPct.toFixed(1)}% loss`])

function codecText(codec: string | null, hardware: boolean | null) {
  const name = codec ?? '–'
  return hardware === null ? name : `${name} ${hardware ? 'hw' : 'sw'}`
}

export function signalDetails(q: SignalFacts): string {
  const hasRates = q.targetKbps !== null || q.availKbps !== null
  const hasCodecs = q.rxCodec !== null || q.txCodec !== null
  return joined([
    signalText(q),
    `${q.kbps} kbps`,
    hasRates && `tgt ${q.targetKbps ?? '–'}k · avail ${q.availKbps ?? '–'}k`,
    hasRates && (q.qualityLimitation || 'none') !== 'none' && `limited:${q.qualityLimitation}`,
    hasCodecs && `rx ${codecText(q.rxCodec, q.rxHardware)} · tx ${codecText(q.txCodec, q.txHardware)}`,
  ])
}
