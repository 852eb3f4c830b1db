/** A cache by text that forgets the least recently used entries once their keys are too long in all. */
export function createRecent<Value>(maxKeyChars: number) {
  const entries = new Map<string, Value>()
  let chars = 0

  function forget(key: string) {
    if (entries.delete(key)) chars -= key.length
  }
  function set(key: string, value: Value): Value {
    forget(key)
    entries.set(key, value)
    chars += key.length
    for (const oldest of entries.keys()) {
      if (chars <= maxKeyChars || oldest === key) break
      forget(oldest)
    }
    return value
  }
  function get(key: string): Value | undefined {
    const value = entries.get(key)
    return value === undefined ? undefined : set(key, value)
  }
  function clear() {
    entries.clear()
    chars = 0
  }
  return { get, set, clear }
}
