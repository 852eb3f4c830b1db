import { useRef, useState } from 'react'
import type { ChatMessage } from '../../../shared/frames/index.ts'
import { MAX_TEXT_LEN } from '../../../shared/limits.ts'
import type { ByKey } from '../../ground/state/records.ts'
import { useOnce } from '../../ground/state/store.ts'
import { MessageComposer } from '../composer/index.ts'
import styles from './EditBox.module.css'
import type { RefusedEdit } from './use-row-edit.ts'

const REFUSAL_NOTICES: ByKey<string> = {
  stale: 'This message was edited somewhere else since you opened it — save to replace that edit.',
  'too-long': 'Too long to save — shorten it.',
  throttled: 'Too much long text sent just now — wait a moment, then save again.',
}

const editRejectedNotice = (reason: string) => REFUSAL_NOTICES[reason] ?? 'This edit wasn’t saved — save again.'

interface EditBoxProps {
  m: ChatMessage
  refused: RefusedEdit | null
  onSave(body: string, baseEditedAt: number): void
  onClose(): void
}

export function EditBox({ m, refused, onSave, onClose }: EditBoxProps) {
  // As it was when the box opened: an edit made elsewhere since then must not be overwritten unseen.
  const seed = useOnce(() => m)
  const [draft, setDraft] = useState(refused?.text ?? seed.body)
  const submit = useRef<() => void>(null)

  function save() {
    if (refused || draft.trim() !== seed.body) onSave(draft.trim(), seed.editedAt ?? 0)
    onClose()
  }

  return (
    <div className={styles.box}>
      {refused && (
        <p role="alert" className={styles.notice}>
          {editRejectedNotice(refused.reason)}
        </p>
      )}
      <MessageComposer
        value={draft}
        onChange={setDraft}
        onSubmit={save}
        onCancel={onClose}
        placeholder="Edit your message"
        sendLabel="Save"
        maxLength={MAX_TEXT_LEN}
        autoFocus
        submitRef={submit}
      />
      <p className={styles.hint}>
        escape to{' '}
        <button type="button" className="link" onClick={onClose}>
          cancel
        </button>{' '}
        · enter to{' '}
        <button type="button" className="link" onClick={() => submit.current?.()}>
          save
        </button>
      </p>
    </div>
  )
}
