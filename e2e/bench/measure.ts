// Times and counts what the page draws.
import type { Page } from 'playwright'

const QUIET_MS = 500 // a frame that draws nothing leaves nothing to wait for

interface Fiber {
  flags: number
  memoizedProps: Record<string, unknown> | null
  child: Fiber | null
  sibling: Fiber | null
  alternate: Fiber | null
}

/** Runs in the page, before React. Counts drawn components through the hook that React offers to its developer tools. */
export function countDraws(only?: string | { under: string }) {
  const PERFORMED_WORK = 1
  // A text counts the components with that prop; `under` also counts all that they hold.
  const prop = typeof only === 'object' ? only.under : only
  function drawnIn(fiber: Fiber, held = false): number {
    const counts = held || !prop || fiber.memoizedProps?.[prop] !== undefined
    let count = counts ? fiber.flags & PERFORMED_WORK : 0
    if (fiber.child === fiber.alternate?.child) return count
    for (let child = fiber.child; child; child = child.sibling)
      count += drawnIn(child, counts && typeof only === 'object')
    return count
  }
  const onCommitFiberRoot = (_renderer: number, root: { current: Fiber }) =>
    sessionStorage.setItem('drawn', String(Number(sessionStorage.getItem('drawn')) + drawnIn(root.current)))
  Object.assign(window, { __REACT_DEVTOOLS_GLOBAL_HOOK__: { supportsFiber: true, inject: () => 1, onCommitFiberRoot } })
}

export async function drawnBy(page: Page, act: () => unknown): Promise<number> {
  await page.waitForTimeout(QUIET_MS)
  await page.evaluate(() => sessionStorage.removeItem('drawn'))
  await act()
  await page.waitForTimeout(QUIET_MS)
  return page.evaluate(() => Number(sessionStorage.getItem('drawn')))
}

/** Runs in the page: from the next event of that type until what it changed is laid out. */
function timeNext(type: string) {
  const ms = new Promise<number>((done) => {
    const measure = (start: number) =>
      requestAnimationFrame(() => {
        document.body.getBoundingClientRect()
        done(performance.now() - start)
      })
    addEventListener(type, () => measure(performance.now()), { once: true, capture: true })
  })
  return { ms }
}

export async function timed(page: Page, type: string, act: () => Promise<unknown>) {
  const watch = await page.evaluateHandle(timeNext, type)
  await act()
  return watch.evaluate(({ ms }) => ms)
}

/** How long the page's script ran meanwhile. */
export async function scriptMsOf(page: Page, act: () => Promise<unknown>): Promise<number> {
  const session = await page.context().newCDPSession(page)
  await session.send('Performance.enable')
  const total = async () => {
    const { metrics } = await session.send('Performance.getMetrics')
    return metrics.find(({ name }) => name === 'ScriptDuration')?.value ?? 0
  }
  const before = await total()
  await act()
  return ((await total()) - before) * 1000
}
