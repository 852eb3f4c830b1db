import Reply from 'lucide-react/icons/reply'
import X from 'lucide-react/icons/x'
import { IconButton } from '../../ground/ui/controls/index.ts'
import styles from './ReplyBar.module.css'

export interface ReplyTarget {
  id: string
  authorName: string
  snippet: string
}

export function ReplyBar({ authorName, snippet, onCancel }: Omit<ReplyTarget, 'id'> & { onCancel(): void }) {
  return (
    <div className={styles.bar}>
      <Reply className="icon xs" aria-hidden />
      <span className="cut grow">
        Replying to <b>{authorName}</b> <bdi>{snippet}</bdi>
      </span>
      <IconButton small icon={X} label="Cancel reply" onClick={onCancel} />
    </div>
  )
}
