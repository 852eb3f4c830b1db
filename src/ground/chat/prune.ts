import type { ByKey } from '../state/records.ts'

export function pruneWhere<Value>(map: ByKey<Value>, keep: (key: string) => boolean): ByKey<Value> {
  const entries = Object.entries(map)
  const kept = entries.filter(([key]) => keep(key))
  return kept.length === entries.length ? map : Object.fromEntries(kept)
}
