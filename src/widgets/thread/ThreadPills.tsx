import type { LucideIcon } from 'lucide-react'
import ArrowDown from 'lucide-react/icons/arrow-down'
import type { ReactNode } from 'react'
import { Button } from '../../ground/ui/controls/index.ts'
import { newMessagesLabel } from './scroll/use-new-messages-below.ts'
import type { ThreadScaffold } from './use-thread-scaffold.ts'

export const ThreadPill = ({ icon: Icon, ...button }: { icon: LucideIcon; onClick(): void; children: ReactNode }) => (
  <Button type="button" className="jump-new" onClick={button.onClick}>
    <Icon className="icon s" aria-hidden />
    {button.children}
  </Button>
)

/** `children` are the view's own pills. */
export function ThreadPills({ t, children }: { t: ThreadScaffold; children?: ReactNode }) {
  const toPresent = (label: string) => (
    <ThreadPill icon={ArrowDown} onClick={t.returnToPresent}>
      {label}
    </ThreadPill>
  )
  return (
    // biome-ignore lint/a11y: a pill disappears when it is pressed, so the strip passes the focus on
    <div className="thread-pills" aria-live="polite" onClick={t.focusComposer}>
      {children}
      {t.newBelow > 0 && toPresent(newMessagesLabel(t.newBelow))}
      {t.newBelow === 0 && t.hasMoreNewer && (
        <div className="thread-parked">
          Viewing older messages
          {toPresent('Jump to present')}
        </div>
      )}
    </div>
  )
}
