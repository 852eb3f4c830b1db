// npm run look -- [file]: pictures of the screens and the UI kit, into `look/` or PALVORIN_LOOK.
import { main } from './commands.mjs'
import { suiteCommand } from './suites.mjs'

await main(() => suiteCommand('look'))
