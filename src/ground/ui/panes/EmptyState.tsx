import Hash from 'lucide-react/icons/hash'
import type { ReactNode } from 'react'
import { Button } from '../controls/index.ts'

interface EmptyStateProps {
  /** An icon is drawn on a disc; an avatar is drawn as it is. */
  icon?: ReactNode
  title: ReactNode
  action?: ReactNode
  children?: ReactNode
}

/** Centres itself in a flex or grid container. */
export function EmptyState({ icon, title, action, children }: EmptyStateProps) {
  return (
    <div className="empty">
      {icon && (
        <span className="emblem" aria-hidden>
          {icon}
        </span>
      )}
      <h3>{title}</h3>
      {children && <p>{children}</p>}
      {action}
    </div>
  )
}

export function CommunityNoChannels({ canManage, onCreate }: { canManage: boolean; onCreate(): void }) {
  const create = (
    <Button type="button" variant="primary" onClick={() => onCreate()}>
      Create a text channel
    </Button>
  )
  return (
    <EmptyState icon={<Hash />} title="This community has no text channels yet." action={canManage && create}>
      {canManage ? 'Create one to get the conversation started.' : 'Ask a manager to create one.'}
    </EmptyState>
  )
}
