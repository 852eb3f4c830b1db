// The connection calls the host and the slices through these: their failures are logged, and stop nothing.

const logFailure = (what: string, error: unknown) => console.warn(`[gateway] ${what} failed`, error)

/** Returns undefined when `run` fails. */
export function guarded<Answer>(what: string, run: () => Answer): Answer | undefined {
  try {
    return run()
  } catch (error) {
    logFailure(what, error)
    return undefined
  }
}

/** Returns null when `ask` fails or returns nothing. */
export async function guardedAnswer<Answer>(
  what: string,
  ask: () => Promise<Answer> | undefined,
): Promise<Answer | null> {
  try {
    return (await ask()) ?? null
  } catch (error) {
    logFailure(what, error)
    return null
  }
}
