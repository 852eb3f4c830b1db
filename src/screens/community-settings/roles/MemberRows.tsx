/*
 * Draws a long member list as a virtual one, along with the pieces that go in its rows. MemberRows
 * decides which rows exist and where they stand, and its children callback fills each one.
 * AssignRow is a filling with a checkbox: it reads what to show from the role queue and sends
 * toggles and retries back to it, keeping no copy of the membership itself.
 */
import { defaultRangeExtractor, useVirtualizer } from '@tanstack/react-virtual'
import { type ReactNode, type RefObject, useRef, useState } from 'react'
import type { AssignBlock } from '../../../../shared/communities/authority.ts'
import type { MemberRoleQueue, RosterMember } from '../../../domains/communities/index.ts'
import { SettingsChip, SettingsRetry } from '../../../ground/ui/rows/index.ts'
import { MemberFace } from './MemberFace.tsx'
import styles from './RoleMembersModal.module.css'

/**
 * Serves as both the size estimate and the drawn height. Rows aren't measured, so if the two
 * differed they would overlap or leave gaps.
 */
const ROW_PX = 44

interface MemberRowsProps {
  members: readonly RosterMember[]
  /** A row that is drawn wherever the list is scrolled to, since it is about to get the focus. */
  keptIndex?: number
  children(member: RosterMember, index: number): ReactNode
}

/** Draws only the rows in sight, and the one that holds the focus. */
export function MemberRows({ members, keptIndex = -1, children }: MemberRowsProps) {
  const scroller = useRef<HTMLDivElement>(null)
  // The focused row is remembered by user id, so it is still found after the members change order.
  // With the default keptIndex of -1 the lookup gives undefined, and no row is kept until one
  // takes focus.
  const [focusedId, setFocusedId] = useState(members[keptIndex]?.userId)
  const focused = members.findIndex(({ userId }) => userId === focusedId)
  // Until the scroller has been measured, initialRect stands in with a height of ten rows, 440
  // pixels, so the first render already has rows in it.
  const list = useVirtualizer({
    count: members.length,
    getScrollElement: () => scroller.current,
    estimateSize: () => ROW_PX,
    initialRect: { width: 0, height: 10 * ROW_PX },
    overscan: 6,
    // Adds the focused row to the usual range, since unmounting it would lose the focus. With rows
    // 10 to 15 in sight, an overscan of 6 gives 4 to 21, and a focused row 50 is added at the end.
    // The Set drops a duplicate, the filter drops the -1 of no focused row, and sorting keeps the
    // document order equal to the list order.
    rangeExtractor: (range) =>
      [...new Set([...defaultRangeExtractor(range), focused])].filter((at) => at >= 0).sort((a, b) => a - b),
  })

  // The scroller is a tab stop of its own only when no kept row was named to receive the focus.
  return (
    <div ref={scroller} className={styles.scroller} tabIndex={keptIndex < 0 ? 0 : undefined}>
      <ul aria-label="Members" style={{ height: list.getTotalSize() }}>
        {list.getVirtualItems().map(({ index, start }) => {
          const member = members[index]
          return (
            member && (
              <li
                key={member.userId}
                style={{ top: start, height: ROW_PX }}
                aria-posinset={index + 1}
                aria-setsize={members.length}
                onFocus={() => setFocusedId(member.userId)}
              >
                {children(member, index)}
              </li>
            )
          )
        })}
      </ul>
    </div>
  )
}

export function MemberLine({ member }: { member: RosterMember }) {
  return (
    <>
      <MemberFace member={member} size={28} />
      <span className={`cut ${styles.name}`}>{member.displayName}</span>
    </>
  )
}

const BLOCK_CHIP: Record<AssignBlock, string> = {
  self: 'that’s you',
  outranks: 'outranks you',
  'same-rank': 'same rank as you',
}

const STATE_TEXT = {
  pending: { add: 'Adding…', remove: 'Removing…' },
  waiting: { add: 'Adds once you’re online', remove: 'Removes once you’re online' },
  failed: { add: 'Couldn’t add', remove: 'Couldn’t remove' },
}

interface AssignRowProps {
  member: RosterMember
  roleId: string
  queue: MemberRoleQueue
  block: AssignBlock | null
  boxRef?: RefObject<HTMLInputElement | null>
}

export function AssignRow({ member, roleId, queue, block, boxRef }: AssignRowProps) {
  const { userId, displayName } = member
  // Stands in when the caller passes no boxRef, so retry has a checkbox to focus either way.
  const ownRef = useRef<HTMLInputElement>(null)
  const box = boxRef ?? ownRef
  const state = queue.rowState(roleId, userId)

  // The retry button exists only while the state is "failed". Focus moves to the checkbox so that
  // it isn't lost when the button goes.
  function retry() {
    queue.retry(roleId, userId)
    box.current?.focus()
  }

  return (
    <>
      <label className="check grow">
        <input
          ref={box}
          type="checkbox"
          checked={queue.shown(roleId, userId)}
          disabled={block !== null}
          onChange={() => queue.toggle(roleId, userId)}
        />
        <MemberLine member={member} /> {block && <SettingsChip>{BLOCK_CHIP[block]}</SettingsChip>}
      </label>
      {state && (
        <span className={styles.state} data-kind={state.kind}>
          {STATE_TEXT[state.kind][state.add ? 'add' : 'remove']}
        </span>
      )}
      {state?.kind === 'failed' && (
        <SettingsRetry ariaLabel={`Try again ${state.add ? 'adding' : 'removing'} ${displayName}`} onRetry={retry} />
      )}
    </>
  )
}
