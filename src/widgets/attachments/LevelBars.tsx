import { classNames } from '../../ground/ui/controls/index.ts'
import styles from './parts.module.css'

interface LevelBarsProps {
  /** Each from 0 to 1. */
  heights: readonly number[]
  /** The bars before this fraction of the width are lit. */
  litUpTo: number
  lowestPercent: number
}

export const LevelBars = ({ heights, litUpTo, lowestPercent }: LevelBarsProps) => (
  <span className={styles.bars} aria-hidden>
    {heights.map((height, bar) => (
      <i
        // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
        key={bar}
        className={classNames(bar / heights.length < litUpTo && styles.lit)}
        style={{ height: `${Math.max(lowestPercent, Math.round(height * 100))}%` }}
      />
    ))}
  </span>
)
