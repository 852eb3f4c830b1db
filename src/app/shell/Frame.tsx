import type { ReactNode } from 'react'
import { classNames } from '../../ground/ui/controls/index.ts'
import { useSidebarCollapsed } from '../../ground/ui/panes/index.ts'
import styles from './Frame.module.css'

/** The window from top to bottom: the title bar, the banners, and one area that takes the rest. */
export const AppFrame = ({ children }: { children: ReactNode }) => <div className={styles.app}>{children}</div>

interface HomeShellProps {
  communityRail: ReactNode
  column: ReactNode
  /** Fills the main pane. */
  children: ReactNode
}

/** From left to right: the community rail, the rail column and the main pane. */
export function HomeShell({ communityRail, column, children }: HomeShellProps) {
  const collapsed = useSidebarCollapsed()
  return (
    <div className={classNames(styles.shell, collapsed && styles.collapsed)}>
      {communityRail}
      {column}
      <main className="main">{children}</main>
    </div>
  )
}
