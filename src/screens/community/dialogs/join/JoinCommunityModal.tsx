import LogIn from 'lucide-react/icons/log-in'
import { type FormEvent, type RefObject, useId, useLayoutEffect, useRef, useState } from 'react'
import { extractInviteCode } from '../../../../../shared/communities/invites.ts'
import { useCommunitiesApi } from '../../../../domains/communities/index.ts'
import { Button, Field } from '../../../../ground/ui/controls/index.ts'
import { focusIfDropped, Modal } from '../../../../ground/ui/overlay/index.ts'
import { InvitePreview } from './InvitePreview.tsx'
import styles from './JoinCommunityModal.module.css'

interface JoinCommunityProps {
  /** From a link: the dialog starts at the preview, and has no step to go back to. */
  initialCode?: string
  onClose(): void
  onJoined?(): void
}

export function JoinCommunityModal({ initialCode = '', onClose, onJoined }: JoinCommunityProps) {
  const acceptCommunityInvite = useCommunitiesApi((api) => api.acceptCommunityInvite)
  const linkedCode = extractInviteCode(initialCode)
  const [typed, setTyped] = useState(initialCode)
  const [code, setCode] = useState(linkedCode)
  const field = useRef<HTMLInputElement>(null)
  const onBack = code && !linkedCode ? () => setCode('') : undefined

  function join() {
    acceptCommunityInvite(code)
    onJoined?.()
    onClose()
  }

  return (
    <Modal
      className="w2"
      title={
        <span className={styles.title}>
          <LogIn className="icon" aria-hidden />
          Join a community
        </span>
      }
      ariaLabel="Join a community"
      initialFocusRef={field}
      onBack={onBack}
      backLabel="Back to the invite code"
      onClose={onClose}
    >
      {code ? (
        <InvitePreview code={code} onBack={onBack} onClose={onClose} onJoin={join} />
      ) : (
        <CodeEntry field={field} typed={typed} onType={setTyped} onLookUp={setCode} onCancel={onClose} />
      )}
    </Modal>
  )
}

interface CodeEntryProps {
  field: RefObject<HTMLInputElement | null>
  typed: string
  onType(text: string): void
  onLookUp(code: string): void
  onCancel(): void
}

function CodeEntry({ field, typed, onType, onLookUp, onCancel }: CodeEntryProps) {
  const formId = useId()
  const code = extractInviteCode(typed)

  // After Back, the focus was on a button that has gone, or on the dialog's frame.
  useLayoutEffect(() => {
    if (document.activeElement === field.current?.closest('[role="dialog"]')) field.current?.focus()
    else focusIfDropped(field.current)
  }, [field])

  function submit(event: FormEvent) {
    event.preventDefault()
    onLookUp(code)
  }

  return (
    <>
      <form id={formId} className="body" onSubmit={submit}>
        <p>Enter an invite code or paste an invite link.</p>
        <Field
          ref={field}
          label="Invite code or link"
          labelHidden
          placeholder="e.g. AB7K2QF9 or an invite link"
          autoComplete="off"
          spellCheck={false}
          value={typed}
          onChange={(event) => onType(event.target.value)}
        />
      </form>
      <footer>
        <Button type="button" variant="ghost" onClick={() => onCancel()}>
          Cancel
        </Button>
        <Button type="submit" form={formId} variant="primary" disabled={!code}>
          Look up
        </Button>
      </footer>
    </>
  )
}
