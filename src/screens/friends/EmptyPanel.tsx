import type { LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'

export const EmptyPanel = ({ icon: Icon, children }: { icon: LucideIcon; children: ReactNode }) => (
  <div className="empty">
    <span className="emblem" aria-hidden>
      <Icon />
    </span>
    <p>{children}</p>
  </div>
)
