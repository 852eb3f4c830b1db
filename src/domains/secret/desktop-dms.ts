import type { SecretDmDeps } from './dms/core.ts'

/** Well below the 50 ms at which the page feels stuck, also when the last row of a slice is slow. */
const SLICE_MS = 10

/** Unlike a timer, a message is not slowed down in a hidden window. */
function nextTask(): Promise<void> {
  const { port1, port2 } = new MessageChannel()
  return new Promise((resolve) => {
    port1.onmessage = () => {
      port1.close()
      resolve()
    }
    port2.postMessage(null)
  })
}

/** What `useSecretDmSync` needs of the desktop. A row that fails before the vault is asked gives the page no turn. */
export function desktopSecretDms(): Pick<SecretDmDeps, 'outbox' | 'yieldEvery'> {
  const store = window.palvorin?.outbox
  let sliceBegan = 0
  return {
    outbox: store && { load: () => store.loadSecret(), save: (queue) => store.saveSecret(queue) },
    async yieldEvery() {
      if (performance.now() - sliceBegan < SLICE_MS) return
      await nextTask()
      sliceBegan = performance.now()
    },
  }
}
