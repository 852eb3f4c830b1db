import { test } from 'vitest'
import { FIXTURE } from '../runtime/fixture.ts'
import { expect, printFigure, startProgram } from '../support/index.ts'

test('round trips over the bridge', async () => {
  const program = startProgram({ program: FIXTURE, args: ['--bench'] })
  const reported = () => /^figures (.*)\n/m.exec(program.output())?.[1]
  await expect.poll(reported, { timeout: 120_000 }).toBeDefined()

  const figures: Record<string, number> = JSON.parse(reported() ?? '')
  for (const [name, ms] of Object.entries(figures)) printFigure(`Bridge: ${name}`, ms, 'ms')
})
