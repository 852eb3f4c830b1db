import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { FileName } from '../../../ground/ui/identity/index.ts'
import styles from './cards.module.css'

interface CardFrameProps {
  icon: LucideIcon
  name: string
  state: string
  tone?: 'error' | 'muted'
  /** The line under the name. */
  about: ReactNode
  /** Stands under that line. */
  progress?: ReactNode
  /** The card's button. */
  children?: ReactNode
}

/** The row in which a file is drawn. */
export const CardFrame = ({ icon: Icon, name, state, tone, about, progress, children }: CardFrameProps) => (
  <div className={styles.card} data-state={state} data-tone={tone}>
    <span className={styles.glyph}>
      <Icon className="icon l" aria-hidden />
    </span>
    <div className={styles.words}>
      <FileName name={name} />
      <span className={styles.about}>{about}</span>
      {progress}
    </div>
    {children}
  </div>
)
