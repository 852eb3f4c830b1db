/*
 * Draws the rows of the role rail: one button per existing role, and a ghost row for a role being
 * created. What a row shows comes from the editor model, and clicks, Alt+arrow presses and drags
 * go back to it as calls. The drag state lives in the model too, since the row being dragged and
 * the row under the pointer are different components.
 */
import GripVertical from 'lucide-react/icons/grip-vertical'
import Lock from 'lucide-react/icons/lock'
import type { ComponentProps } from 'react'
import type { RoleRecord } from '../../../../shared/frames/index.ts'
import { plural } from '../../../../shared/text.ts'
import type { RoleEditorModel } from '../../../domains/communities/index.ts'
import { classNames } from '../../../ground/ui/controls/index.ts'
import { RoleDot, RoleName, WarningShield, type WithModel } from './RoleMarks.tsx'
import styles from './RoleRail.module.css'

/**
 * Up is -1 because the rail runs from the highest role down.
 */
const MOVE_KEYS: Record<string, -1 | 1> = { ArrowUp: -1, ArrowDown: 1 }

export function RailRow({ ed, role }: WithModel & { role: RoleRecord }) {
  const { id, name, color, managed } = role
  // While a lost role is reported, no row counts as selected, even if the model still holds its
  // id.
  const selected = ed.selected === id && !ed.lostRole
  const movable = ed.isMovable(role)
  // Gives three cases for the lead: a grip when movable, a lock when view-only, and nothing for a
  // managed role that can't move. Rows that aren't movable get no move handlers, so they can't be
  // dropped on either.
  const readOnly = !movable && !managed
  const holders = ed.holders(role)
  const isTarget = ed.overId === id && ed.dragId !== id

  return (
    <button
      type="button"
      className={classNames('row', styles.role, ed.dragId === id && styles.dragged, isTarget && styles.target)}
      aria-pressed={selected}
      onClick={() => ed.select(id)}
      {...(movable && moveAttributes(ed, id))}
    >
      <span className={styles.lead} title={leadTitle(movable, readOnly)} aria-hidden>
        {movable && <GripVertical className="icon xs" />}
        {readOnly && <Lock className="icon xs" />}
      </span>
      <RoleDot color={color} />
      <span className="lines">
        <RoleName className="name" name={name} color={color} />{' '}
        <span className={`sub cut ${styles.wide}`}>{ed.summary(role)}</span>
      </span>
      {selected && ed.exposure === 'existing' && <WarningShield />}
      {selected && ed.dirty && <UnsavedDot spoken=", unsaved changes" />}
      {managed && <span className={`chip ${styles.wide}`}> System</span>}
      {holders !== null && <HolderCount count={holders} />}
      {readOnly && <span className="sr">, view only</span>}
    </button>
  )
}

function leadTitle(movable: boolean, readOnly: boolean) {
  if (movable) return 'Drag, or Alt+↑ / Alt+↓'
  return readOnly ? 'Ranks at or above you' : undefined
}

/**
 * The eye gets the bare number; the tooltip and screen readers get it with its noun.
 */
function HolderCount({ count }: { count: number }) {
  const members = plural(count, 'member')
  return (
    <span className="when" title={members}>
      <span aria-hidden>{count}</span>
      <span className="sr"> {members}</span>
    </span>
  )
}

function UnsavedDot({ spoken }: { spoken?: string }) {
  return (
    <span className={styles.unsaved}>
      <span aria-hidden>•</span>
      <span className="sr">{spoken}</span>
    </span>
  )
}

/** Stands where the role that is being created will land. */
export function GhostRow({ ed }: WithModel) {
  return (
    <div className={`row ${styles.role} ${styles.ghost}`} aria-current>
      <span className={styles.lead} />
      <RoleDot color={ed.draft.color} />
      <span className="lines">
        <RoleName className="name" name={ed.selectedName} />
        <span className={`sub cut ${styles.wide}`}>Lands at the bottom</span>
      </span>
      {ed.exposure === 'new' && <WarningShield />}
      {ed.dirty && <UnsavedDot />}
    </div>
  )
}

/**
 * Spread onto movable rows only. The keyboard and drag routes both end in the model, which does
 * the reordering.
 */
const moveAttributes = (ed: RoleEditorModel, id: string): ComponentProps<'button'> => ({
  draggable: true,
  'aria-keyshortcuts': 'Alt+ArrowUp Alt+ArrowDown',
  onKeyDown(event) {
    // Without Alt this is false, and for other keys undefined, so both leave the event alone.
    // Alt+ArrowUp gives -1.
    const direction = event.altKey && MOVE_KEYS[event.key]
    if (!direction) return
    event.preventDefault()
    ed.moveByKey(id, direction)
  },
  onDragStart(event) {
    event.dataTransfer.effectAllowed = 'move'
    ed.setDragId(id)
  },
  onDragOver(event) {
    // Ignores a drag that didn't start on a role, such as a file. For a role, preventDefault is
    // what makes the browser accept a drop here.
    if (!ed.dragId) return
    event.preventDefault()
    ed.setOverId(id)
  },
  // Crossing from one child of the button to another also fires this; the next dragover sets the
  // target again.
  onDragLeave: () => ed.setOverId(null),
  // The browser fires dragend after a drop as well, so endDrag runs twice on success and must bear
  // that. The dragend call is also what clears up a cancelled drag.
  onDrop(event) {
    if (!ed.dragId) return
    event.preventDefault()
    ed.commitOrder(ed.dragId, id)
    ed.endDrag()
  },
  onDragEnd: ed.endDrag,
})
