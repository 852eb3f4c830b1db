import { useId } from 'react'
import { MAX_MEDIA_FILE_BYTES } from '../../../../shared/limits.ts'
import { formatBytes, retentionPickCopy } from '../../../domains/media/index.ts'
import { classNames, isTabStop, rovingRadioKeyDown } from '../../../ground/ui/controls/index.ts'
import { keepFocus } from '../FormatToolbar.tsx'
import styles from './Tray.module.css'
import type { ComposerRetention } from './types.ts'

const FORCED_HINT = `Over ${formatBytes(MAX_MEDIA_FILE_BYTES)}, so this goes straight to their devices (Direct only) while both apps are open.`

function labelsOf({ options, forcedDirect }: ComposerRetention): { shown?: string; spoken: string } {
  if (forcedDirect) return { spoken: 'Direct only — too big for a server copy' }
  return options.includes('direct')
    ? { shown: 'Server copy', spoken: 'Server copy: how long the server keeps it, or Direct only' }
    : { shown: 'Keep on the server', spoken: 'Keep on the server for' }
}

export function RetentionChoice({ disabled, ...retention }: ComposerRetention & { disabled: boolean }) {
  const { value, options, onChange, forcedDirect } = retention
  const { shown, spoken } = labelsOf(retention)
  const hintId = useId()

  function select(index: number) {
    const pick = options[index]
    if (pick && !forcedDirect) onChange(pick)
  }

  return (
    <div className={styles.retention}>
      {shown && <span aria-hidden>{shown}</span>}
      <div
        className={classNames('segmented', styles.picks)}
        role="radiogroup"
        aria-label={spoken}
        aria-describedby={forcedDirect ? hintId : undefined}
      >
        {options.map((pick, index) => (
          // biome-ignore lint/a11y/useSemanticElements: a click must leave the focus in the editor
          <button
            key={pick}
            type="button"
            role="radio"
            className={classNames(pick === value && 'on')}
            title={retentionPickCopy(pick).hint}
            aria-checked={pick === value}
            tabIndex={isTabStop(index, options.indexOf(value)) ? 0 : -1}
            disabled={disabled}
            onMouseDown={keepFocus}
            onClick={() => select(index)}
            onKeyDown={(event) => rovingRadioKeyDown(event, index, options.length, select)}
          >
            {retentionPickCopy(pick).short}
          </button>
        ))}
      </div>
      {forcedDirect && <span id={hintId}>{FORCED_HINT}</span>}
    </div>
  )
}
