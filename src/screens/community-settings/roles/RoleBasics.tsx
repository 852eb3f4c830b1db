/*
 * Draws the "Role" section of the editor: name and colour, place in the ladder, and who holds the
 * role. Each row reads the shared editor model and sends changes straight back to it, so no draft
 * is kept here. The same rows serve a role that doesn't exist yet; selectedRole is then empty, and
 * the rows show explanations in place of a position or members.
 */
import ArrowDown from 'lucide-react/icons/arrow-down'
import ArrowUp from 'lucide-react/icons/arrow-up'
import { useLayoutEffect, useMemo, useRef } from 'react'
import { isolate } from '../../../../shared/bidi.ts'
import { ROLE_COLOR_PRESETS } from '../../../../shared/communities/role-colors.ts'
import type { RoleRecord } from '../../../../shared/frames/index.ts'
import { MAX_ROLE_NAME_LEN } from '../../../../shared/limits.ts'
import { plural } from '../../../../shared/text.ts'
import type { RoleEditorModel } from '../../../domains/communities/index.ts'
import { Button, Field, REPEATABLE, styleVariables } from '../../../ground/ui/controls/index.ts'
import { SettingsRow, SettingsSection } from '../../../ground/ui/rows/index.ts'
import { LiveWarning } from '../overrides/notes.tsx'
import { holdersOf } from './by-name.ts'
import { MemberFace } from './MemberFace.tsx'
import styles from './RoleEditor.module.css'
import { ladderPlace, type WithModel } from './RoleMarks.tsx'

const MEMBER_FACES = 5
const ONLY_BELOW = 'Only roles below your own can move.'

export function RoleBasics({ ed, onManageMembers }: WithModel & { onManageMembers(): void }) {
  return (
    <SettingsSection title="Role">
      <IdentityRow ed={ed} />
      <PositionRow ed={ed} />
      <SettingsRow
        id="community.roleMembers"
        label="Members"
        hint={<MembersHint ed={ed} />}
        control={
          !ed.isEveryone && (
            <Button type="button" variant="ghost" unavailable={!ed.selectedRole} onClick={onManageMembers}>
              {ed.editable ? 'Manage members…' : 'View members…'}
            </Button>
          )
        }
      />
    </SettingsSection>
  )
}

function IdentityRow({ ed }: WithModel) {
  const { draft, identityEditable } = ed
  const field = useRef<HTMLInputElement>(null)
  // Zero while an existing role is selected, so picking one never pulls the focus into the name
  // field. For a new role, a rise from 3 to 4 changes the dependency and runs the effect again,
  // which a plain true flag wouldn't do on a second request.
  const asksForName = ed.selectedRole ? 0 : ed.focusNameSeq
  // A layout effect places the focus before the browser paints.
  useLayoutEffect(() => {
    if (asksForName > 0) field.current?.focus()
  }, [asksForName])

  return (
    <SettingsRow
      id="community.roleIdentity"
      wide
      label="Name and colour"
      hint={ed.isEveryone ? 'Fixed for @everyone.' : 'The colour tints the member’s name in chat and the member list.'}
      control={
        <>
          <Field
            ref={field}
            label="Role name"
            labelHidden
            placeholder="Moderator"
            maxLength={MAX_ROLE_NAME_LEN}
            disabled={!identityEditable}
            value={draft.name}
            onChange={(event) => ed.setName(event.target.value)}
          />
          <div className={`swatches ${styles.swatches}`}>
            {ROLE_COLOR_PRESETS.map(({ id, label, color }) => (
              <button
                key={id}
                type="button"
                className="swatch"
                style={styleVariables({ '--colour': color ?? 'var(--raised)' })}
                title={label}
                aria-label={label}
                aria-pressed={draft.color === id}
                disabled={!identityEditable}
                onClick={() => ed.setColor(id)}
              >
                {!color && <span aria-hidden>/</span>}
              </button>
            ))}
          </div>
        </>
      }
    />
  )
}

function PositionRow({ ed }: WithModel) {
  // The ladder runs from highest to lowest. A role that isn't in it gives -1, which makes "below"
  // the first role of the ladder; canMove and the early returns of placeText keep that false
  // neighbour out of sight for a new role.
  const at = ed.ladder.findIndex(({ id }) => id === ed.selected)
  const above = ed.ladder[at - 1]
  const below = ed.ladder[at + 1]
  const canMove = at >= 0 && ed.editable
  // True when the role directly above is one the viewer can't move, which means the viewer can't
  // rise past it. With the role at index 2 and an immovable one at index 1, the hint gains the
  // ONLY_BELOW sentence and the up button carries it as its reason.
  const isCapped = canMove && above !== undefined && !ed.isMovable(above)
  // No role above means the top, as at index 0, where ladder[-1] is undefined. Otherwise a reason
  // exists only when the move is capped.
  const whyNotUp = above ? (isCapped ? ONLY_BELOW : undefined) : 'Already at the top'

  return (
    <SettingsRow
      id="community.rolePosition"
      label="Position"
      hint={`${placeText(ed, above, below)}${isCapped ? `. ${ONLY_BELOW}` : ''}`}
      control={
        canMove && (
          <>
            <MoveButton ed={ed} direction={-1} whyNot={whyNotUp} />
            <MoveButton ed={ed} direction={1} whyNot={below ? undefined : 'Already at the bottom'} />
          </>
        )
      }
    >
      <LiveWarning>{ed.exposure && EXPOSURE_TEXT[ed.exposure](ed.powers)}</LiveWarning>
    </SettingsRow>
  )
}

/**
 * Keyed by the model's exposure value. The two texts differ because a new role can't be moved
 * until it is created, while an existing one can be moved now.
 */
const EXPOSURE_TEXT = {
  new: (powers: string) =>
    `New roles start at the bottom of the list. Move this one up after you create it — until then, roles above it that can ${powers} can use those powers on the people you give it to.`,
  existing: (powers: string) =>
    `This role is at the bottom of the list, below roles that can ${powers}, so they can use those powers on the people who have it. Move it up to protect them.`,
}

function placeText(ed: RoleEditorModel, above: RoleRecord | undefined, below: RoleRecord | undefined): string {
  if (!ed.selectedRole) return 'Lands at the bottom, just above @everyone.'
  if (ed.isEveryone) return 'Always last. Every other role ranks above it.'
  const upper = above ? `below ${isolate(above.name)}` : 'the highest role'
  const lower = below ? `above ${isolate(below.name)}` : 'just above @everyone'
  return `${ladderPlace(ed)} · ${upper}, ${lower}`
}

/** A press goes to the model even when the move can't happen: the model then says why. */
function MoveButton({ ed, direction, whyNot }: WithModel & { direction: -1 | 1; whyNot: string | undefined }) {
  const [Icon, label] = direction < 0 ? [ArrowUp, 'Move up'] : [ArrowDown, 'Move down']
  // aria-disabled leaves the button focusable and clickable, which a real disabled attribute would
  // not. Focus therefore stays put when repeated presses bring the role to the end of the ladder.
  return (
    <Button
      {...REPEATABLE}
      type="button"
      variant="ghost"
      aria-disabled={whyNot ? true : undefined}
      title={whyNot}
      onClick={() => ed.moveByKey(ed.selected, direction)}
    >
      <Icon className="icon s" aria-hidden />
      {label}
    </Button>
  )
}

function MembersHint({ ed }: WithModel) {
  const { selectedRole: role, selected, roster } = ed
  // Runs before the early returns because hooks must be called in the same order on each render.
  // Without a roster it passes the empty value on, which is later read as still loading.
  const holders = useMemo(() => roster && holdersOf(roster, selected), [roster, selected])
  if (!role) return 'Available after the role is created.'
  const count = ed.holders(role)
  // Answered before the roster is looked at, so a managed role never shows the loading text. A
  // null count is left out of the sentence.
  if (role.managed) return `Everyone in the community has it${count === null ? '' : ` (${plural(count, 'member')})`}.`
  if (!holders) return 'Loading members…'
  if (holders.length === 0) return 'No one has this role yet.'

  // With 8 holders, five faces are drawn, followed by "and 3 more"; with exactly 5 there is no
  // such ending. The faces are hidden from screen readers, which get the same five names as text.
  const faces = holders.slice(0, MEMBER_FACES)
  return (
    <span className={styles.faces}>
      <span className={styles.faces} aria-hidden>
        {faces.map((member) => (
          <MemberFace key={member.userId} member={member} size={24} />
        ))}
      </span>
      <span className="sr">{faces.map(({ displayName }) => displayName).join(', ')} </span>
      {holders.length > MEMBER_FACES && `and ${holders.length - MEMBER_FACES} more`}
    </span>
  )
}
