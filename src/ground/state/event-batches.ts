import { selectAfter } from './source.ts'

const BATCH_MS = 20 // leaves the draw that follows room within a task of 50 ms

/** A message, not a timer: the timers of a hidden window run only once a second. */
function inNextTask(run: () => void): void {
  const { port1, port2 } = new MessageChannel()
  port1.onmessage = () => {
    port1.close()
    run()
  }
  port2.postMessage(null)
}

/**
 * The page is drawn after every task that changed it. So events that pile up are handled in their order, as many in
 * one task as its time allows: a flood of frames costs a few draws, and keys and clicks get their turn in between.
 */
export function createEventBatches(schedule = inNextTask, now = () => performance.now()): (event: () => void) => void {
  const waiting: (() => void)[] = []
  let isScheduled = false

  function scheduleBatch() {
    if (isScheduled || waiting.length === 0) return
    isScheduled = true
    schedule(runBatch)
  }

  function runBatch() {
    const until = now() + BATCH_MS
    try {
      selectAfter(() => {
        do waiting.shift()?.()
        while (waiting.length > 0 && now() < until)
      })
    } finally {
      isScheduled = false
      scheduleBatch()
    }
  }

  return (event) => {
    waiting.push(event)
    scheduleBatch()
  }
}
