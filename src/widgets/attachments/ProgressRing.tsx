import styles from './parts.module.css'

/** Lies on the rim of its round, positioned parent, and fills clockwise from the top. */
export const ProgressRing = ({ percent }: { percent: number }) => (
  <svg className={styles.ring} aria-hidden="true">
    <circle cx="50%" cy="50%" pathLength={100} strokeDasharray={100} strokeDashoffset={100 - Math.min(100, percent)} />
  </svg>
)
