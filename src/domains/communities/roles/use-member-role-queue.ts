/*
 * Queues changes to members' roles and puts them on the wire one at a time. Each render first
 * settles the held queue against the current roster and roles. Then the head is sent if the
 * connection is up and no other change is marked as sent. That mark blocks the rest until the
 * change is settled or the echo wait ends and fails the head. Changes still unsent at unmount go
 * out together.
 */
import { useEffect, useState } from 'react'
import { systemClock } from '../../../../shared/clock.ts'
import type { RoleRecord } from '../../../../shared/frames/index.ts'
import { useStable } from '../../../ground/state/latest.ts'
import { pick } from '../../../ground/state/source.ts'
import { useCommunitiesApi } from '../context.ts'
import type { Roster } from '../types.ts'
import { useEchoWait, useOnline } from './echo-wait.ts'
import {
  EMPTY_QUEUE,
  type MemberRoleOp,
  retried,
  sameTarget,
  settled,
  shownIn,
  toggled,
  unsent,
  withHeadFailed,
} from './member-role-queue.ts'

/** "waiting" is pending without a connection. */
type RowState = { kind: 'pending' | 'waiting' | 'failed'; add: boolean } | null

/** Sends only while online, so that a change is never called failed while its frame waits in the outbox. */
export function useMemberRoleQueue(communityId: string, roster: Roster | undefined, roles: readonly RoleRecord[]) {
  const { setMemberRoles, requestRoster } = useCommunitiesApi(pick('setMemberRoles', 'requestRoster'))
  const online = useOnline()
  const [held, setState] = useState(EMPTY_QUEUE)
  const state = settled(held, roster, roles)
  // React renders again at once after a state change during render. This ends only because
  // `settled` hands back the same object when it has nothing to change.
  if (state !== held) setState(state)

  const send = useStable(({ userId, roleId, add }: MemberRoleOp) =>
    add ? setMemberRoles(communityId, userId, [roleId]) : setMemberRoles(communityId, userId, undefined, [roleId]),
  )
  const next = online && !state.sent ? state.queue[0] : undefined
  useEffect(() => {
    if (!next) return
    send(next)
    const sent = { at: systemClock.monotonic() }
    // The queue may have a new head by the time this update runs. Marking that one as sent would
    // leave it waiting for an answer to a frame that never went out.
    setState((now) => (now.queue[0] === next ? { ...now, sent } : now))
  }, [next, send])
  useEchoWait(state.sent, () => setState((now) => withHeadFailed(now, roster)))

  // The answer to the change on the wire may have been lost with the connection.
  const catchUp = useStable(() => state.sent && requestRoster(communityId))
  useEffect(() => {
    if (online) catchUp()
  }, [online, catchUp])

  // Must keep its identity between renders, since the effect below runs it as cleanup whenever it
  // changes, not only at unmount.
  const flush = useStable(() => unsent(state).forEach(send))
  useEffect(() => flush, [flush])

  return {
    note: state.note,
    shown: (roleId: string, userId: string) => shownIn(state, roster, { roleId, userId }),
    toggle: (roleId: string, userId: string) => setState((now) => toggled(now, roster, { roleId, userId })),
    retry: (roleId: string, userId: string) => setState((now) => retried(now, { roleId, userId })),
    rowState(roleId: string, userId: string): RowState {
      const isOfRow = sameTarget({ roleId, userId })
      // If the row has several entries in the queue, the one nearest the tail counts, and a queued
      // entry hides a failed one.
      const queued = state.queue.findLast(isOfRow)
      if (queued) return { kind: online ? 'pending' : 'waiting', add: queued.add }
      const failed = state.failed.find(isOfRow)
      return failed ? { kind: 'failed', add: failed.add } : null
    },
  }
}

export type MemberRoleQueue = ReturnType<typeof useMemberRoleQueue>
