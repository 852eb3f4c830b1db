/*
 * Draws the permissions of the selected role as rows of switches, with a filter above them and
 * notes on why rows are locked. The model works out the state of each row and whether it passes
 * the filter; the components here only turn that into chips, locks and warnings. Rows that are
 * filtered out are hidden, not removed. When nothing is left, `NoPermissionMatches` offers a way
 * back, and finds the filter field by the id that both components are given.
 */
import Search from 'lucide-react/icons/search'
import type { PermLabel } from '../../../../shared/communities/permission-labels.ts'
import { hasPerm, PERM } from '../../../../shared/permissions.ts'
import { EVERYONE_WARN_PERMS, roleSettingId } from '../../../domains/communities/index.ts'
import { Button, Field, Toggle } from '../../../ground/ui/controls/index.ts'
import { SettingsChip, SettingsRow, SettingsSection } from '../../../ground/ui/rows/index.ts'
import { LiveWarning, LockNote, LockReason, TaggedLabel } from '../overrides/notes.tsx'
import styles from './RoleEditor.module.css'
import { WarningShield, type WithModel } from './RoleMarks.tsx'

const EVERYONE_HINT = (
  <>
    What you switch on here, every member gets, new and existing, and it shows as <em>from @everyone</em> on every other
    role. Every member can always read the channels open to them: to hide a channel, make it private instead.
  </>
)

const APART_HINT = (
  <>
    <WarningShield /> Administrator grants every permission in this list, and every permission added in future. Assign
    it with care.
  </>
)

export function RolePermissionList({ ed, filterId }: WithModel & { filterId: string }) {
  // Used for the ordinary sections and for the ones set apart, so that both get the same rows. The
  // bit is the key, so a row keeps its identity while the filter changes.
  const rowsOf = (perms: readonly PermLabel[]) =>
    perms.map((perm) => <PermissionRow key={perm.bit} ed={ed} perm={perm} />)
  return (
    <>
      <div className={styles.toolbar}>
        <Field
          id={filterId}
          type="search"
          icon={Search}
          label="Filter permissions"
          labelHidden
          placeholder="Filter permissions"
          value={ed.filter}
          onChange={(event) => ed.setFilter(event.target.value)}
        />
        {ed.clampedCount > 0 && (
          <Toggle checked={ed.onlyMine} onChange={ed.setOnlyMine}>
            Only what I can change
          </Toggle>
        )}
      </div>
      {ed.editable && <Locks ed={ed} />}
      {ed.sections.map(({ category, label, perms }, at) => (
        <SettingsSection
          key={category}
          title={label}
          meta={`${perms.filter(({ bit }) => ed.rowState(bit).granted).length} of ${perms.length} on`}
          hint={ed.isEveryone && at === 0 && EVERYONE_HINT}
          hidden={!perms.some(ed.rowShown)}
        >
          {rowsOf(perms)}
        </SettingsSection>
      ))}
      <SettingsSection title="Everything" hint={APART_HINT} hidden={!ed.apart.some(ed.rowShown)}>
        {rowsOf(ed.apart)}
      </SettingsSection>
    </>
  )
}

/**
 * Explains up to three separate reasons for a lock or a right without effect, each shown only when
 * it applies. It is rendered for editable roles only; for the others the note at the head of the
 * editor gives the reason.
 */
function Locks({ ed: { clampedCount, drawnCount, switchedOffLabels: off, draft } }: WithModel) {
  // Picks the wording by number: one label gives "is off … keep it, and it works again", two give
  // "are off … keep them, and they work again". An empty list also takes the plural, but its
  // sentence isn't shown.
  const [is, it, itWorks] = off.length === 1 ? ['is', 'it', 'it works'] : ['are', 'them', 'they work']
  return (
    <LockNote>
      {clampedCount > 0 && (
        <LockReason lead="Locked rows:">
          you can only grant permissions you hold yourself. {clampedCount} of {drawnCount} are locked for you.
        </LockReason>
      )}
      {off.length > 0 && (
        <LockReason lead="Switched off:">
          {off.join(', ')} {is} off for the whole community, which someone who manages the community can turn back on in
          Overview › Features. Roles keep {it}, and {itWorks} again when the feature is back on.
        </LockReason>
      )}
      {hasPerm(draft.permissions, PERM.ADMINISTRATOR) && (
        <LockReason lead="Administrator is on,">
          so every other permission is on too and its row is locked. Switch Administrator off to edit them one by one.
        </LockReason>
      )}
    </LockNote>
  )
}

/**
 * The keys have to match the values of `via` in the row state, which say where a right comes from
 * when the role has it through something else.
 */
const VIA_TAG = { administrator: 'via Administrator', everyone: 'from @everyone' }

function PermissionRow({ ed, perm }: WithModel & { perm: PermLabel }) {
  const { bit, label, description } = perm
  const { granted, via, locked, lockReason } = ed.rowState(bit)
  const hidden = !ed.rowShown(perm)
  const isForEveryone = hasPerm(ed.everyoneAdds, bit)
  // For a permission in `EVERYONE_WARN_PERMS` the warning element is there from the start, and
  // only its text comes and goes. It is hidden along with its row, so no warning is left standing
  // without the switch it is about.
  return (
    <>
      <SettingsRow
        id={roleSettingId(bit)}
        label={
          <TaggedLabel label={label}>
            {via && <SettingsChip tone="accent">{VIA_TAG[via]}</SettingsChip>}{' '}
            {lockReason === 'not-grantable' && <SettingsChip>can’t grant</SettingsChip>}{' '}
            {hasPerm(ed.switchedOff, bit) && <SettingsChip tone="warn">switched off</SettingsChip>}{' '}
            {isForEveryone && <SettingsChip tone="warn">every member</SettingsChip>}
          </TaggedLabel>
        }
        hint={description}
        checked={granted}
        disabled={locked}
        hidden={hidden}
        onChange={(on) => ed.setBit(bit, on)}
      />
      {hasPerm(EVERYONE_WARN_PERMS, bit) && (
        <LiveWarning hidden={hidden}>
          {isForEveryone && (
            <>
              Every member gets <b>{label}</b>, including anyone who joins later with an invite. Powers like this
              usually belong on a role you hand out instead.
            </>
          )}
        </LiveWarning>
      )}
    </>
  )
}

export function NoPermissionMatches({ ed, filterId }: WithModel & { filterId: string }) {
  // Both filters are reset, since either can be what hides the rows. This button goes away as soon
  // as a row is shown again, so the focus is moved to the search field, which stays.
  function clear() {
    ed.setFilter('')
    ed.setOnlyMine(false)
    document.getElementById(filterId)?.focus()
  }
  return (
    <p className={styles.noMatch}>
      No permission matches.
      <Button type="button" variant="ghost" className="small" onClick={clear}>
        Clear filter
      </Button>
    </p>
  )
}
