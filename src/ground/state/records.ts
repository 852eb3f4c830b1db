// Changes to records by key that return the same object when nothing changes.

export type ByKey<Value> = Readonly<Record<string, Value>>

export const withKey = <Value>(record: ByKey<Value>, key: string, value: Value): ByKey<Value> =>
  Object.is(record[key], value) ? record : { ...record, [key]: value }

export function without<Value>(record: ByKey<Value>, key: string): ByKey<Value> {
  if (!Object.hasOwn(record, key)) return record
  const { [key]: _gone, ...rest } = record
  return rest
}

export const patched = <State extends object>(state: State, changes: Partial<State>): State =>
  (Object.keys(changes) as (keyof State)[]).every((key) => Object.is(state[key], changes[key]))
    ? state
    : { ...state, ...changes }
