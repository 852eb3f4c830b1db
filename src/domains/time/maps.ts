// Changes to maps by community that return the same object when nothing changes.
import { pruneWhere } from '../../ground/chat/prune.ts'
import { type ByKey, withKey } from '../../ground/state/records.ts'

const APPLIED_NONCES_KEPT = 16

export const withInner = <Inner extends object>(
  map: ByKey<Inner>,
  key: string,
  changes: NoInfer<Inner>,
): ByKey<Inner> => ({
  ...map,
  [key]: { ...map[key], ...changes },
})

/** Changes an entry that is held, and starts none. */
export function changeHeld<Value>(map: ByKey<Value>, key: string, change: (held: Value) => Value): ByKey<Value> {
  const held = map[key]
  return held === undefined ? map : withKey(map, key, change(held))
}

export function changeEach<Value>(map: ByKey<Value>, change: (held: Value) => Value): ByKey<Value> {
  const entries = Object.entries(map).map(([key, value]) => [key, change(value)] as const)
  return entries.every(([key, value]) => value === map[key]) ? map : Object.fromEntries(entries)
}

export const withNonce = (applied: ByKey<readonly string[]>, communityId: string, nonce: string | undefined) =>
  nonce ? withKey(applied, communityId, [...(applied[communityId] ?? []), nonce].slice(-APPLIED_NONCES_KEPT)) : applied

/** Drops the other communities from every map of `state`. */
export function onlyCommunities<State extends object>(state: State, keep: (communityId: string) => boolean): State {
  const changed = Object.entries(state).flatMap(([name, map]) => {
    const kept = typeof map === 'object' ? pruneWhere(map, keep) : map
    return kept === map ? [] : [[name, kept]]
  })
  return changed.length === 0 ? state : { ...state, ...Object.fromEntries(changed) }
}
