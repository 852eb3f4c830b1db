/*
 * Shows the name, colour and standing of the selected role, and lets it be deleted after a
 * question. Whether the question is open is kept in the model as `confirmDel`; only the focus is
 * handled here. After a deletion the focus goes to the heading, which stays when the buttons go.
 */
import Trash2 from 'lucide-react/icons/trash-2'
import { useId, useLayoutEffect, useRef } from 'react'
import type { RoleRecord } from '../../../../shared/frames/index.ts'
import { plural } from '../../../../shared/text.ts'
import type { RoleEditorModel } from '../../../domains/communities/index.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import styles from './RoleEditor.module.css'
import { ladderPlace, RoleDot, RoleName, type WithModel } from './RoleMarks.tsx'

export function RoleHeading({ ed }: WithModel) {
  const heading = useRef<HTMLHeadingElement>(null)
  // Missing while a new role is being made; the name then has no colour and no delete control is
  // offered. The colour comes from the draft, so a change of colour shows before it is saved.
  const role = ed.selectedRole
  const meta = metaLine(ed)
  return (
    <header className={styles.heading}>
      <div className={styles.identity}>
        <h3 ref={heading} tabIndex={-1}>
          <RoleDot color={ed.draft.color} />
          <RoleName name={ed.selectedName} color={role && ed.draft.color} />
        </h3>
        {meta && <p>{meta}</p>}
      </div>
      {role && ed.identityEditable && <DeleteControl ed={ed} role={role} onDeleted={() => heading.current?.focus()} />}
    </header>
  )
}

/**
 * A `null` count means the number isn't known, and is left out; 0 is a real count and is shown.
 * `filter(Boolean)` also drops an empty place, so no stray dot is left.
 */
function metaLine(ed: RoleEditorModel): string {
  if (!ed.selectedRole) return 'New role · lands just above @everyone'
  const count = ed.holders(ed.selectedRole)
  if (ed.isEveryone) return `Every member${count === null ? '' : ` (${count})`} · the base every role adds to`
  return [count !== null && plural(count, 'member'), ladderPlace(ed)].filter(Boolean).join(' · ')
}

function DeleteControl({ ed, role, onDeleted }: WithModel & { role: RoleRecord; onDeleted(): void }) {
  const questionId = useId()
  // "Delete role" and "Cancel" take each other's place, and hand each other the focus.
  const safeButton = useRef<HTMLButtonElement>(null)
  const wasPressed = useRef(false)
  // Runs after each render, as it has no dependency list. Only a press sets the flag, so other
  // updates of the model don't pull the focus to this button.
  useLayoutEffect(() => {
    if (wasPressed.current) safeButton.current?.focus()
    wasPressed.current = false
  })
  function ask(confirming: boolean) {
    wasPressed.current = true
    ed.setConfirmDel(confirming)
  }
  function confirm() {
    ed.del()
    onDeleted()
  }

  if (!ed.confirmDel) {
    return (
      <Button ref={safeButton} type="button" variant="ghost-danger" className="small" onClick={() => ask(true)}>
        <Trash2 className="icon s" aria-hidden />
        Delete role
      </Button>
    )
  }
  // An unknown count is treated as 0, which leaves out the sentence about who loses the role.
  const count = ed.holders(role) ?? 0
  const shared = { type: 'button', className: 'small', 'aria-describedby': questionId } as const
  return (
    <div className={`note error ${styles.confirm}`}>
      <span id={questionId}>
        Delete <bdi>{role.name}</bdi>?{count > 0 && ` ${plural(count, 'member')} ${count === 1 ? 'loses' : 'lose'} it.`}
      </span>
      <Button {...shared} ref={safeButton} variant="ghost" onClick={() => ask(false)}>
        Cancel
      </Button>
      <Button {...shared} variant="danger" onClick={confirm}>
        Delete
      </Button>
    </div>
  )
}
