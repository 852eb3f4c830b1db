import { classNames } from '../../ground/ui/controls/index.ts'
import styles from './BotChip.module.css'

export const BotChip = ({ small = false }: { small?: boolean }) => (
  <span
    className={classNames('tag group-sender-bot', styles.chip, small && styles.small)}
    title="A bot — a program, not a person"
  >
    BOT
  </span>
)
