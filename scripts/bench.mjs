// npm run bench -- [file]: prints figures to compare with the budgets.
import { main } from './commands.mjs'
import { suiteCommand } from './suites.mjs'

await main(() => suiteCommand('bench'))
