import ArrowUp from 'lucide-react/icons/arrow-up'
import ChevronLeft from 'lucide-react/icons/chevron-left'
import Plus from 'lucide-react/icons/plus'
import { Fragment } from 'react'
import { NEW_ROLE, type RoleEditorModel } from '../../../domains/communities/index.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { GhostRow, RailRow } from './RailRow.tsx'
import { ladderPlace, RoleDot, RoleName, type WithModel } from './RoleMarks.tsx'
import styles from './RoleRail.module.css'

export function RoleRail({ ed }: WithModel) {
  const { ladder, everyoneRole, isOwner, myMaxRank } = ed
  // An owner can edit every role, so no limit is drawn. Without a roster the viewer's own rank
  // isn't settled, so both the line and the "yours to read" caption wait for it.
  const isRanked = !isOwner && ed.rosterKnown
  const rows = ladder.map((role) => <RailRow key={role.id} ed={ed} role={role} />)
  if (isRanked && myMaxRank > 0) {
    // Counts the roles at or above the viewer's highest rank; their own rank counts as out of
    // reach. With ranks 4, 3, 2, 1 and a highest of 3 the count is 2, so the line goes in at index
    // 2, between ranks 3 and 2. This needs the ladder to be sorted from high to low.
    const above = ladder.filter(({ rank }) => rank >= myMaxRank).length
    rows.splice(above, 0, <AuthorityLine key="authority" ed={ed} />)
  }

  return (
    <section className={styles.rail} aria-label="Roles, most authority first">
      <header>
        <h3 className="num">Roles · {ladder.length}</h3>
        <NewRoleButton ed={ed} label="New role" />
      </header>
      <p className={styles.caption}>
        <ArrowUp className="icon xs" aria-hidden /> Higher roles outrank lower ones.
      </p>
      {isOwner && <p className={styles.caption}>You own this community, so you can edit every role.</p>}
      {isRanked && myMaxRank === 0 && (
        <p className={styles.caption}>
          You hold no role above @everyone, so every role here is yours to read, not change.
        </p>
      )}
      <fieldset className={styles.ladder} aria-label="Roles">
        {rows}
      </fieldset>
      {ed.selected === NEW_ROLE && <GhostRow ed={ed} />}
      {everyoneRole && (
        <div className={styles.foot}>
          <RailRow ed={ed} role={everyoneRole} />
        </div>
      )}
    </section>
  )
}

function AuthorityLine({ ed: { myRoles } }: WithModel) {
  // Is called from the second name on. Three names read "A, B and C": index 1 gets a comma and
  // index 2, the last, gets "and".
  const separator = (at: number) => (at === myRoles.length - 1 ? ' and ' : ', ')
  const names = myRoles.map(({ id, name }, at) => (
    <Fragment key={id}>
      {at > 0 && separator(at)}
      <b dir="auto">{name}</b>
    </Fragment>
  ))
  return (
    <p className={styles.authority}>
      Roles below this line are yours to edit.{names.length > 0 && <> You hold {names}.</>}
    </p>
  )
}

function NewRoleButton({ ed, label }: WithModel & { label: string }) {
  return (
    <Button type="button" variant="ghost" className="small" onClick={() => ed.select(NEW_ROLE)}>
      <Plus className="icon s" aria-hidden />
      {label}
    </Button>
  )
}

function positionWords(ed: RoleEditorModel): string {
  if (ed.selected === NEW_ROLE) return 'new'
  return ed.isEveryone ? 'last' : ladderPlace(ed)
}

/** Switches between the list and the editor where there is room for only one of them. */
export function RoleNarrowBar({ ed }: WithModel) {
  const color = ed.selectedRole?.color
  // The two bars have different keys, so that React replaces the whole bar on a switch instead of
  // reusing its element. Going back to the editor only changes the view; the selected role stays
  // as it was.
  if (ed.view === 'master') {
    return (
      <div key="master" className={styles.bar}>
        <span>Pick a role</span>
        <Button type="button" className={`small ${styles.back}`} onClick={() => ed.setView('detail')}>
          Back to <RoleName name={ed.selectedName} />
        </Button>
      </div>
    )
  }
  return (
    <div key="detail" className={styles.bar}>
      <Button type="button" className={`small ${styles.back}`} onClick={() => ed.setView('master')}>
        <ChevronLeft className="icon s" aria-hidden />
        All roles <RoleDot color={color} /> <RoleName name={ed.selectedName} color={color} />{' '}
        <span className={styles.place}>· {positionWords(ed)}</span>
      </Button>
      <NewRoleButton ed={ed} label="New" />
    </div>
  )
}
