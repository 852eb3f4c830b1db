import { expect as playwrightExpect } from 'playwright/test'

/** Long enough for a busy machine; only a failing test ever waits it out. */
export const PATIENCE_MS = 30_000

/** Waits by itself on locators and with `expect.poll`. */
export const expect = playwrightExpect.configure({ timeout: PATIENCE_MS })
