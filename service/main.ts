// node service.mjs --port 7410 --data <folder> [--require-verification]
import { parseArgs } from 'node:util'
import { errorText } from '../shared/errors.ts'
import { createCore, listenAndLoad } from './create.ts'

/**
 * Goes to stderr, so that stdout carries the line with the address, which a parent process can
 * read.
 */
const log = (line: string) => console.error(`[service] ${line}`)

async function main() {
  const { values } = parseArgs({
    options: {
      port: { type: 'string', default: '0' },
      data: { type: 'string' },
      'require-verification': { type: 'boolean', default: false },
    },
  })
  const { ctx, front } = createCore({ dataDir: values.data, requireVerification: values['require-verification'], log })
  // With the default of 0 the system picks a free port, so the real one is known only from this
  // result.
  const { port, close } = await listenAndLoad(front, ctx, Number(values.port))

  // The port is closed before the journal is rewritten, so no new connection comes in meanwhile.
  async function stop() {
    await close()
    ctx.store.compact()
    process.exit()
  }
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, stop)
  console.log(`Local service listening on ws://127.0.0.1:${port} (its mail: http://127.0.0.1:${port}/mailbox)`)
}

main().catch((error) => {
  log(`could not start: ${errorText(error)}`)
  process.exitCode = 1
})
