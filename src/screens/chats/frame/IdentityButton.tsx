import type { ComponentProps, ReactNode } from 'react'
import { classNames } from '../../../ground/ui/controls/index.ts'
import { HeaderSubline } from '../../../widgets/messages/index.ts'
import styles from './frame.module.css'

interface IdentityButtonProps extends Omit<ComponentProps<'button'>, 'name'> {
  picture: ReactNode
  name: ReactNode
  /** Takes the place of the line under the name, which is `children`. */
  typing: string
}

/** Says whose conversation it is, at the start of the header. */
export const IdentityButton = ({ picture, name, typing, children, ...button }: IdentityButtonProps) => (
  <button type="button" className={classNames('row', styles.identity)} {...button}>
    {picture}
    <span className="lines">
      <span className={classNames('line', styles.name)}>{name}</span>
      <HeaderSubline className={classNames(styles.subline, !typing && styles.quiet)} typing={typing}>
        {children}
      </HeaderSubline>
    </span>
  </button>
)
