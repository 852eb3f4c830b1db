// npm run e2e -- [file] [-t name]: builds, then runs the tests with whole clients.
import { main } from './commands.mjs'
import { suiteCommand } from './suites.mjs'

await main(() => suiteCommand('e2e'))
