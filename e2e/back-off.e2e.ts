// A minute of real waiting, in a file of its own so that it runs beside the others.
import { test } from 'vitest'
import { adaAndBea, expect, reconnectingBanner } from './support/index.ts'

const PAUSES_MS = [1000, 2000, 4000, 8000, 16_000, 30_000]
const EARLY_MS = 50
const LATE_MS = 1900 // room for a busy machine, and too little for a last pause of 32 s

test('a refusing server is tried after 1, 2, 4, 8, 16 and 30 s', async () => {
  const { service, startAda } = await adaAndBea()
  const { page } = await startAda()
  const { tries } = service.faults.refuseConnections()
  const droppedAt = Date.now()
  service.faults.drop()
  await expect(reconnectingBanner(page)).toBeVisible()
  await expect.poll(() => tries.length, { timeout: 90_000 }).toBe(PAUSES_MS.length)

  const pauses = tries.map((at, index) => at - (tries[index - 1] ?? droppedAt))
  const nameOf = (pause: number, index: number) => {
    const meant = PAUSES_MS[index] ?? 0
    return pause > meant - EARLY_MS && pause < meant + LATE_MS ? meant : pause
  }
  expect(pauses.map(nameOf)).toEqual(PAUSES_MS)
}, 150_000)
