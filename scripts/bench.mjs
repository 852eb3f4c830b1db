// npm run bench -- [file]: prints figures to hold against the budgets.
import { main } from './commands.mjs'
import { suiteCommand } from './suites.mjs'

await main(() => suiteCommand('bench'))
