/*
 * Draws a waveform as bars and turns keys and pointer positions into a fraction of the note's
 * length for onSeek. It holds no position of its own: the lit part follows positionSec, so a seek
 * shows only once the parent passes the new position down. A press seeks at once, and later moves
 * seek only while the pointer is captured and followsDrag is set.
 */
import { type KeyboardEvent, type PointerEvent, useMemo } from 'react'
import { decodeWaveform, resampleWaveform } from '../../../domains/media/index.ts'
import { hasCommandModifier } from '../../../ground/ui/controls/index.ts'
import { LevelBars } from '../LevelBars.tsx'
import styles from './MediaVoiceNote.module.css'

const BARS = 44
const FLAT = [0.12]
const LOWEST_BAR_PERCENT = 12
const KEY_STEP_SEC = 5
const END_FRACTION = 0.999 // the very end would go on to the next note

interface ScrubberProps {
  waveform: string | undefined
  positionSec: number
  lengthSec: number
  spoken: string
  disabled: boolean
  /** Only a note that is under way: otherwise each move would start it again. */
  followsDrag: boolean
  /**
   * Gets the raw fraction, which can lie outside 0 to 1: ArrowLeft at 2 s of 20 s gives 0.1 - 0.25
   * = -0.15.
   */
  onSeek(fraction: number): void
}

/** A voice note's waveform, which is also its slider. */
export function Scrubber({ waveform, positionSec, lengthSec, spoken, disabled, followsDrag, onSeek }: ScrubberProps) {
  // A waveform that can't be decoded becomes one low level spread over 44 equal bars. The memo
  // spares the decoding on each change of position.
  const heights = useMemo(() => resampleWaveform(decodeWaveform(waveform) ?? FLAT, BARS), [waveform])
  const fraction = lengthSec > 0 ? positionSec / lengthSec : 0

  function seekByKey(event: KeyboardEvent) {
    // The step is a fraction: 5 s of a 20 s note is 0.25. The lower limit of 1 avoids a division
    // by zero when the length isn't known.
    const step = KEY_STEP_SEC / Math.max(1, lengthSec)
    const targets: Record<string, number> = {
      ArrowRight: fraction + step,
      ArrowLeft: fraction - step,
      Home: 0,
      End: END_FRACTION,
    }
    const target = targets[event.key]
    // Compares with undefined because the target of Home is 0. Leaving before preventDefault keeps
    // other keys, and shortcuts with a modifier, working in the browser.
    if (target === undefined || disabled || hasCommandModifier(event)) return
    event.preventDefault()
    onSeek(target)
  }

  function seekToPointer({ currentTarget, clientX }: PointerEvent) {
    const { left, width } = currentTarget.getBoundingClientRect()
    if (width > 0) onSeek((clientX - left) / width)
  }

  function grab(event: PointerEvent) {
    if (disabled || event.button !== 0) return
    // With the capture, moves keep arriving after the pointer has left the bars. It also tells a
    // drag from plain hovering in onPointerMove.
    event.currentTarget.setPointerCapture(event.pointerId)
    seekToPointer(event)
  }

  return (
    <div
      role="slider"
      className={styles.scrubber}
      tabIndex={disabled ? -1 : 0}
      aria-label="Position"
      aria-disabled={disabled || undefined}
      aria-valuemin={0}
      aria-valuemax={Math.round(lengthSec)}
      aria-valuenow={Math.round(positionSec)}
      aria-valuetext={spoken}
      onKeyDown={seekByKey}
      onPointerDown={grab}
      onPointerMove={(event) =>
        followsDrag && event.currentTarget.hasPointerCapture(event.pointerId) && seekToPointer(event)
      }
    >
      <LevelBars heights={heights} litUpTo={fraction} lowestPercent={LOWEST_BAR_PERCENT} />
    </div>
  )
}
