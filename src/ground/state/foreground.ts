import { useEffect, useState } from 'react'

/**
 * What the main process knows about the window. `ask` tells the state at the start, `follow` every change after that;
 * both must stay the same functions. Until the answer comes, `assumed` holds.
 */
export function useWindowState<State>(
  assumed: State | (() => State),
  ask: (() => Promise<State>) | undefined,
  follow: ((onChange: (state: State) => void) => () => void) | undefined,
): State {
  const [state, setState] = useState(assumed)
  useEffect(() => {
    let awaitsAnswer = true
    ask?.().then(
      (answer) => awaitsAnswer && setState(answer),
      (error) => console.warn('[window] state unknown', error),
    )
    const stop = follow?.((changed) => {
      awaitsAnswer = false
      setState(changed)
    })
    return () => {
      awaitsAnswer = false
      stop?.()
    }
  }, [ask, follow])
  return state
}

/** Whether the window is visible, focused and the screen unlocked, as the main process sees it. True until it reports. */
export function useForeground(): boolean {
  const notifications = window.palvorin?.notifications
  return useWindowState(true, notifications?.isFocused, notifications?.onFocusChanged)
}
