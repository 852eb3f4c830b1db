/*
 * Collects a name and a kind for a new community and hands both to onCreate. The dialog neither
 * sends anything nor closes itself; creating, cancelling and switching to a group are all left to
 * the caller. The chosen kind lives here because both the picker and the label of the submit
 * button follow it.
 */
import Plus from 'lucide-react/icons/plus'
import { type FormEvent, useId, useRef, useState } from 'react'
import { type CommunityKind, DEFAULT_COMMUNITY_KIND } from '../../../../../shared/communities/kinds.ts'
import { MAX_COMMUNITY_NAME_LEN } from '../../../../../shared/limits.ts'
import { Button, Field } from '../../../../ground/ui/controls/index.ts'
import { Modal } from '../../../../ground/ui/overlay/index.ts'
import styles from './CreateCommunityModal.module.css'
import { COMMUNITY_KIND_META, KindPicker } from './KindPicker.tsx'

interface CreateCommunityProps {
  /** Without a name, the server gives one. */
  onCreate(name: string | undefined, kind: CommunityKind): void
  onCancel(): void
  onStartGroup(): void
}

export function CreateCommunityModal({ onCreate, onCancel, onStartGroup }: CreateCommunityProps) {
  const [name, setName] = useState('')
  const [kind, setKind] = useState(DEFAULT_COMMUNITY_KIND)
  // Given to the modal as its initial focus, so typing can start at once.
  const nameField = useRef<HTMLInputElement>(null)
  // The submit button sits in the footer, outside the form element. Its form attribute with this
  // id is what makes it submit, so the two must stay in step.
  const formId = useId()

  function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault()
    // Trimmed before the test: "  " becomes an empty string and so undefined, while " Yard " is
    // passed as "Yard".
    onCreate(name.trim() || undefined, kind)
  }

  return (
    <Modal
      className="w2"
      title={
        <span className={styles.title}>
          <Plus className="icon" aria-hidden />
          New community
        </span>
      }
      ariaLabel="New community"
      initialFocusRef={nameField}
      onClose={onCancel}
    >
      <form id={formId} className="body" onSubmit={submit}>
        <p>
          Give it a name to get started. You'll be the only member — invite people with a shareable link once it's
          created.
        </p>
        <p className={`field-note ${styles.aside}`}>
          Just want one chat with a few friends?{' '}
          <button type="button" className="link" onClick={() => onStartGroup()}>
            Start a group instead
          </button>
        </p>
        <Field
          ref={nameField}
          label="Community name"
          labelHidden
          placeholder="Community name (optional)"
          autoComplete="off"
          maxLength={MAX_COMMUNITY_NAME_LEN}
          value={name}
          onChange={(event) => setName(event.target.value)}
        />
        <KindPicker chosen={kind} onChoose={setKind} />
      </form>
      <footer>
        <Button type="button" variant="ghost" onClick={() => onCancel()}>
          Cancel
        </Button>
        <Button type="submit" form={formId} variant="primary">
          Create {COMMUNITY_KIND_META[kind].word}
        </Button>
      </footer>
    </Modal>
  )
}
