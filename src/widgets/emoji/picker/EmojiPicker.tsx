import { lazyScreen } from '../../../ground/state/lazy-screen.tsx'
import { Boundary } from '../../../ground/ui/panes/index.ts'
import styles from './EmojiPicker.module.css'

export interface EmojiPickerProps {
  /** Gets the emoji in the person's skin tone. The picker stays open: closing it is up to its host. */
  onPick(emoji: string): void
}

const PickerContent = lazyScreen(() => import('./PickerContent.tsx').then((module) => module.PickerContent))

const loadFailure = () => <p role="alert">Couldn’t load the emoji. If it keeps happening, restart Palvorin.</p>

/** Its host places it. It has its full size before the catalogue is loaded, so that a popover doesn't jump. */
export function EmojiPicker({ onPick }: EmojiPickerProps) {
  return (
    <div role="dialog" aria-label="Emoji picker" className={styles.picker}>
      <Boundary fallback={loadFailure}>
        <PickerContent onPick={onPick} />
      </Boundary>
    </div>
  )
}
