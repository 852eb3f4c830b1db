/*
 * Lists the members for one role and, where the viewer may assign it, lets them tick who has it.
 * The roster decides what is shown: a loading note while it is missing, then either rows with
 * boxes or a read-only list of holders. Ticks go through the `queue`, whose notes are read out in
 * a status region. The order of the rows is held steady while the dialog is open.
 */
import { useId, useMemo, useRef } from 'react'
import {
  APEX_GRANT_WARNING,
  canAssignRole,
  isApexRole,
  memberAssignBlock,
} from '../../../../shared/communities/authority.ts'
import { resolveRoleColor } from '../../../../shared/communities/role-colors.ts'
import type { RoleRecord } from '../../../../shared/frames/index.ts'
import {
  type CommunityRecord,
  type MemberRoleQueue,
  type Roster,
  type RosterMember,
  useGrantScope,
} from '../../../domains/communities/index.ts'
import { useOnce } from '../../../ground/state/store.ts'
import { Button } from '../../../ground/ui/controls/index.ts'
import { Modal } from '../../../ground/ui/overlay/index.ts'
import { SettingsNote } from '../../../ground/ui/rows/index.ts'
import { byName, holdersOf } from './by-name.ts'
import { AssignRow, MemberLine, MemberRows } from './MemberRows.tsx'
import { WarningShield } from './RoleMarks.tsx'
import styles from './RoleMembersModal.module.css'

interface RoleMembersModalProps {
  community: CommunityRecord
  selfId: string
  role: RoleRecord
  roster: Roster | undefined
  queue: MemberRoleQueue
  onClose(): void
}

export function RoleMembersModal({ community, selfId, role, roster, queue, onClose }: RoleMembersModalProps) {
  const scope = useGrantScope(community, selfId)
  const id = useId()
  const firstBox = useRef<HTMLInputElement>(null)
  const done = useRef<HTMLButtonElement>(null)
  // The number of the last note when the dialog opened. Only later notes are read out, so the
  // result of an earlier visit isn't repeated. The number is also the key of the text, so the same
  // words twice in a row still make a new element.
  const saidBefore = useOnce(() => queue.note.seq)
  const members = useSteadyOrder(roster, role.id)

  // False while the roster is loading as well as when the role is out of reach. That is why the
  // holders list below also checks for a roster.
  const assigning = roster !== undefined && canAssignRole(role, scope)
  const isApex = assigning && isApexRole(role)
  // Gives the reason why a member's box is blocked, or something falsy when it is free.
  const blockOf = (member: RosterMember) => memberAssignBlock(member, { ...community, selfId, scope })
  // The first row that can be ticked gets the focus when the dialog opens. At -1, with nobody to
  // change or no right to do so, the focus goes to "Done" instead. `MemberRows` is given the same
  // index as `keptIndex`.
  const firstFree = assigning ? members.findIndex((member) => !blockOf(member)) : -1

  return (
    <Modal
      className={`w2 ${styles.dialog}`}
      ariaLabel={`Members with ${role.name}`}
      ariaDescribedBy={isApex ? `${id}-intro ${id}-apex` : `${id}-intro`}
      initialFocusRef={firstFree < 0 ? done : firstBox}
      onClose={onClose}
      title={
        <>
          Members with <bdi style={{ color: resolveRoleColor(role.color) }}>{role.name}</bdi>
        </>
      }
    >
      <div className="body">
        <div role="status" className="sr">
          {queue.note.seq > saidBefore && <span key={queue.note.seq}>{queue.note.text}</span>}
        </div>
        {!roster && <SettingsNote id={`${id}-intro`}>Loading members…</SettingsNote>}
        {assigning && <SettingsNote id={`${id}-intro`}>Changes apply as you make them.</SettingsNote>}
        {isApex && (
          <SettingsNote id={`${id}-apex`} tone="warn">
            <WarningShield /> <bdi>{role.name}</bdi> {APEX_GRANT_WARNING}. Give it with care.
          </SettingsNote>
        )}
        {assigning && (
          <MemberRows members={members} keptIndex={firstFree}>
            {(member, at) => (
              <AssignRow
                {...{ member, queue }}
                roleId={role.id}
                block={blockOf(member)}
                boxRef={at === firstFree ? firstBox : undefined}
              />
            )}
          </MemberRows>
        )}
        {roster && !assigning && <Holders roster={roster} roleId={role.id} introId={`${id}-intro`} />}
      </div>
      <footer>
        <Button ref={done} type="button" variant="primary" onClick={onClose}>
          Done
        </Button>
      </footer>
    </Modal>
  )
}

function Holders({ roster, roleId, introId }: { roster: Roster; roleId: string; introId: string }) {
  // Sorted by name afresh for each new roster. Nothing can be ticked in this list, so it needs no
  // steady order.
  const holders = useMemo(() => holdersOf(roster, roleId), [roster, roleId])
  return (
    <>
      <SettingsNote id={introId} tone="warn">
        This role ranks at or above your own, so you can see who has it but not change it.
      </SettingsNote>
      {holders.length === 0 && <SettingsNote>No one has this role yet.</SettingsNote>}
      {holders.length > 0 && <MemberRows members={holders}>{(member) => <MemberLine member={member} />}</MemberRows>}
    </>
  )
}

/** Holders first. The order is fixed with the first roster, so that no row jumps when it is ticked; newcomers are last. */
function useSteadyOrder(roster: Roster | undefined, roleId: string): readonly RosterMember[] {
  // Lives as long as the dialog is mounted and isn't reset for another `roleId`, so a different
  // role needs a new mount to get its own holders first.
  const order = useRef<readonly string[]>(null)
  return useMemo(() => {
    if (!roster) return []
    // The holders are looked up for the first roster only. After that, the order of the last pass
    // is the starting point.
    const before = order.current ?? holdersOf(roster, roleId).map(({ userId }) => userId)
    const all = Object.values(roster).sort(byName)
    // A `Set` keeps the first place of each id. With B as the only holder among A, B and C, [B]
    // and [A, B, C] become [B, A, C]. Ids that have left the roster are dropped first, so someone
    // who returns later joins at the end.
    const ids = new Set([...before.filter((userId) => roster[userId]), ...all.map(({ userId }) => userId)])
    order.current = [...ids]
    return order.current.flatMap((userId) => roster[userId] ?? [])
  }, [roster, roleId])
}
