// Any member may add others, who then read all of the group. Whom the person knows of outlives the program, so that nobody
// joins unseen.
import { type ByKey, withKey } from '../../ground/state/records.ts'
import { createStore, type Store } from '../../ground/state/store.ts'
import type { Roster } from './roster.ts'

export type KnownMembers = ByKey<readonly string[]>

const idsIn = (groups: Roster['groups'], groupId: string) => groups[groupId]?.members.map(({ userId }) => userId)

export interface MembersMemory {
  load(accountId: string): KnownMembers
  save(accountId: string, known: KnownMembers): void
}

export function createKnownMembers(roster: Store<Roster>, selfId: () => string | null, memory?: MembersMemory) {
  const known = createStore<KnownMembers>({})
  let accountId: string | null = null
  let before = roster.get().groups

  known.subscribe(() => accountId !== null && memory?.save(accountId, known.get()))

  function followAccount() {
    if (accountId === selfId()) return
    accountId = selfId()
    before = {}
    known.set((accountId !== null && memory?.load(accountId)) || {})
  }

  /** At a group's first sight everybody is known. Who leaves is new when they come back. */
  function follow() {
    followAccount()
    const last = before
    before = roster.get().groups
    if (before === last) return
    known.update((all) =>
      Object.keys(before).reduce((kept, groupId) => {
        if (before[groupId] === last[groupId]) return kept
        const [ids, lastIds] = [idsIn(before, groupId) ?? [], idsIn(last, groupId)]
        const isBeingAdded = (userId: string) => lastIds?.includes(userId) === false
        const still = all[groupId]?.filter((userId) => ids.includes(userId) || isBeingAdded(userId)) ?? ids
        return still.length === all[groupId]?.length ? kept : withKey(kept, groupId, still)
      }, all),
    )
  }
  roster.subscribe(follow)

  return {
    state: known,
    /** Before a group's first sight there is nobody to tell apart. */
    add: (groupId: string, userIds: readonly string[]) =>
      known.update((all) => {
        const held = all[groupId]
        return held ? withKey(all, groupId, [...new Set([...held, ...userIds])]) : all
      }),
  }
}
