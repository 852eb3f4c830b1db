import type {} from '@vitest/browser-playwright'
import { expect, onTestFinished } from 'vitest'
import { cdp } from 'vitest/browser'

async function emulate(reduce: boolean) {
  const features = [{ name: 'prefers-reduced-motion', value: reduce ? 'reduce' : 'no-preference' }]
  await cdp().send('Emulation.setEmulatedMedia', { features })
  await expect.poll(() => matchMedia('(prefers-reduced-motion: reduce)').matches).toBe(reduce)
}

/** Turns the system's setting on until the test ends. */
export async function reduceMotion() {
  onTestFinished(() => emulate(false))
  await emulate(true)
}
