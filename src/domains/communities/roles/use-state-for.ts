import { useState } from 'react'

/** State that returns to `initial` whenever `key` changes. */
export function useStateFor<Value>(key: string | boolean, initial: Value): [Value, (value: Value) => void] {
  const [held, setHeld] = useState({ key, value: initial })
  if (held.key !== key) setHeld({ key, value: initial })
  return [held.key === key ? held.value : initial, (value) => setHeld({ key, value })]
}
