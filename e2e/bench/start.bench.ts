import { readdirSync, readFileSync } from 'node:fs'
import { test } from 'vitest'
import { FIXTURE } from '../runtime/fixture.ts'
import { type Client, median, printFigure, startClient, startService } from '../support/index.ts'

const STARTS = 7
const PROCESS_GROUP_FIELD = 2

/** From the process's start to the page's first content, by the page's own clock. */
async function paintedAfterMs({ page, program }: Client): Promise<number> {
  const paintedAt = await page.waitForFunction(() => {
    const [paint] = performance.getEntriesByName('first-contentful-paint')
    return paint && performance.timeOrigin + paint.startTime
  })
  return Number(await paintedAt.jsonValue()) - program.startedAt
}

/** Includes the time that Playwright takes to attach, so the truth is a little better. */
async function usableAfterMs({ page, program }: Client): Promise<number> {
  await page.getByRole('textbox').first().focus()
  return Date.now() - program.startedAt
}

/** Over all of the client's processes, with shared pages counted once. */
function memoryMb({ program }: Client): number {
  const kilobytesOf = (pid: string) => {
    try {
      const group = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1]?.split(' ')[PROCESS_GROUP_FIELD]
      if (Number(group) !== program.pid) return 0
      return Number(/^Pss:\s+(\d+)/m.exec(readFileSync(`/proc/${pid}/smaps_rollup`, 'utf8'))?.[1] ?? 0)
    } catch {
      return 0 // no process, or one that has just ended
    }
  }
  return readdirSync('/proc').reduce((sum, pid) => sum + kilobytesOf(pid), 0) / 1024
}

async function measureStart(options: Parameters<typeof startClient>[0]) {
  const client = await startClient(options)
  const figures = {
    usable: await usableAfterMs(client),
    painted: await paintedAfterMs(client),
    memory: memoryMb(client),
  }
  await client.kill()
  return figures
}

test('a start, beside that of an empty page', async () => {
  const service = await startService()
  const empty = []
  const palvorin = []
  // In turns, so that both meet the same load on the machine.
  for (let n = 0; n < STARTS; n++) {
    empty.push(await measureStart({ program: FIXTURE }))
    palvorin.push(await measureStart({ service }))
  }

  const emptyPainted = median(empty.map(({ painted }) => painted))
  const painted = median(palvorin.map(({ painted }) => painted))
  printFigure('Start: an empty page is painted after', emptyPainted, 'ms')
  printFigure('Start: the client is painted after', painted, 'ms')
  printFigure('Start: which is later by', painted - emptyPainted, 'ms', 100)
  printFigure('Start: the client is usable after', median(palvorin.map(({ usable }) => usable)), 'ms', 1000)
  printFigure('Memory: an empty page', median(empty.map(({ memory }) => memory)), 'MB')
  printFigure('Memory: the client', median(palvorin.map(({ memory }) => memory)), 'MB')
})
