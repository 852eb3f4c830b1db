import SignalHigh from 'lucide-react/icons/signal-high'
import SignalLow from 'lucide-react/icons/signal-low'
import SignalMedium from 'lucide-react/icons/signal-medium'
import { useLayoutEffect, useRef } from 'react'
import { useDiagnosticsMode } from '../../domains/diagnostics/index.ts'
import type { ByKey } from '../../ground/state/records.ts'
import { type Source, useSelected, watch } from '../../ground/state/source.ts'
import styles from './SignalIndicator.module.css'
import { type SignalFacts, signalDetails, signalText } from './signal-text.ts'

const ICONS = { good: SignalHigh, ok: SignalMedium, poor: SignalLow }

/** Shows nothing until the link to that member has been measured. */
export function SignalIndicator({ quality, peerId }: { quality: Source<ByKey<SignalFacts>>; peerId: string }) {
  const rating = useSelected(quality, (all) => all[peerId]?.rating)
  const detailed = useDiagnosticsMode()
  const glyph = useRef<HTMLSpanElement>(null)

  // The figures differ at every sample and nothing on the screen shows them, so they are set without a draw.
  useLayoutEffect(() => {
    if (!rating) return
    return watch(quality, ({ [peerId]: facts }) => {
      if (!facts || !glyph.current) return
      glyph.current.ariaLabel = signalText(facts)
      glyph.current.title = detailed ? signalDetails(facts) : signalText(facts)
    })
  }, [quality, peerId, rating, detailed])

  if (!rating) return null
  const Icon = ICONS[rating]
  return (
    <span ref={glyph} role="img" className={styles.signal} data-rating={rating}>
      <Icon size={13} strokeWidth={3} aria-hidden />
    </span>
  )
}
