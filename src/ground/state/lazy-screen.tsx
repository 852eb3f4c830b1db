import { type ComponentType, type FunctionComponent, useEffect, useState } from 'react'

const PRELOAD_AT_LATEST_MS = 1000 // a busy page may never be idle

export type LazyScreen<Props> = FunctionComponent<Props> & {
  /** Loads the code ahead of its use. Never rejects: a failure shows when the screen is opened. */
  preload(): Promise<void>
}

/**
 * A screen whose code loads on first use. A failed load is thrown to the nearest `LazyIsland` or `ErrorBoundary`, and
 * the next opening tries again. Not React's `lazy`: that keeps a failure for good, and holds a loaded screen back for
 * up to 300 ms.
 */
export function lazyScreen<Props extends object>(
  importScreen: () => Promise<ComponentType<Props>>,
  Placeholder: ComponentType = () => null,
): LazyScreen<Props> {
  let loaded: ComponentType<Props> | undefined
  const load = async () => {
    loaded ??= await importScreen()
    return loaded
  }

  function Lazy(props: Props) {
    const [outcome, setOutcome] = useState<{ Screen?: ComponentType<Props>; error?: unknown }>({ Screen: loaded })
    const { Screen } = outcome
    useEffect(() => {
      if (Screen) return
      load().then(
        (screen) => setOutcome({ Screen: screen }),
        (error) => setOutcome({ error }),
      )
    }, [Screen])

    if ('error' in outcome) throw outcome.error
    return Screen ? <Screen {...props} /> : <Placeholder />
  }

  async function preload() {
    await load().catch((error) => console.warn('[page] a screen could not be preloaded', error))
  }
  return Object.assign(Lazy, { preload })
}

/** For a screen that must open at once, but that the first paint should not wait for. */
export function usePreloadWhenIdle({ preload }: { preload(): Promise<void> }): void {
  useEffect(() => {
    const request = requestIdleCallback(preload, { timeout: PRELOAD_AT_LATEST_MS })
    return () => cancelIdleCallback(request)
  }, [preload])
}
