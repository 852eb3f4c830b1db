import { classNames } from '../../ground/ui/controls/index.ts'
import styles from './MessageComposer.module.css'
import { type TextBudget, textCounterLabel, textOverReason } from './text-budget.ts'

export const LengthCounter = ({ id, budget, max }: { id: string; budget: TextBudget; max: number }) => (
  <>
    {budget.showCounter && (
      <p id={id} className={classNames(styles.counter, budget.over > 0 && styles.over)}>
        {budget.over > 0 && <span className="cut">{textOverReason(budget.over)} </span>}
        <span className={styles.count}>{textCounterLabel(budget.length, max)}</span>
      </p>
    )}
    <span className="sr" aria-live="polite">
      {budget.over > 0 && 'Message too long. Shorten it to send.'}
    </span>
  </>
)
