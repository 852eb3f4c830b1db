import { type RefObject, useCallback, useRef } from 'react'

/** The value of the latest draw, for code that outlives a draw. */
export function useLatest<Value>(value: Value): Readonly<RefObject<Value>> {
  const ref = useRef(value)
  ref.current = value
  return ref
}

/** One function for the component's life that calls the latest `callback`, so memoised screens don't redraw for it. */
export function useStable<Args extends unknown[], Result>(callback: (...args: Args) => Result) {
  const latest = useRef(callback)
  latest.current = callback
  return useCallback((...args: Args) => latest.current(...args), [])
}

/** The same record as at the last draw for as long as none of its fields changed. */
export function useSameRecord<Fields extends object>(fields: Fields): Fields {
  const kept = useRef(fields)
  const keys = Object.keys({ ...kept.current, ...fields }) as (keyof Fields)[]
  if (keys.some((key) => !Object.is(kept.current[key], fields[key]))) kept.current = fields
  return kept.current
}
