import Phone from 'lucide-react/icons/phone'
import { Button } from '../../../ground/ui/controls/index.ts'
import styles from './frame.module.css'

interface CallButtonProps {
  /** A call is going on already. */
  joins: boolean
  label: string
  title?: string
  onClick(): void
}

export const CallButton = ({ joins, label, title = label, onClick }: CallButtonProps) => (
  <Button type="button" className={styles.call} aria-label={label} title={title} onClick={() => onClick()}>
    <Phone className="icon s" aria-hidden />
    <span>{joins ? 'Join' : 'Call'}</span>
  </Button>
)
