// While a question waits for the person, nobody may answer it by remote control, and no toast may cover it.

let holds = 0
const watchers = new Set<(held: boolean) => void>()

function tell(held: boolean) {
  for (const watcher of [...watchers]) {
    try {
      watcher(held)
    } catch {
      // The other watchers must still be told.
    }
  }
}

/** Returns the release, which counts once however often it is called. */
export function holdInput(): () => void {
  let released = false
  if (++holds === 1) tell(true)
  return () => {
    if (released) return
    released = true
    if (--holds === 0) tell(false)
  }
}

export const inputHeld = (): boolean => holds > 0

/** Returns the function that stops watching. */
export function onInputHoldChange(watcher: (held: boolean) => void): () => void {
  watchers.add(watcher)
  return () => void watchers.delete(watcher)
}
