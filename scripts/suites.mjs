import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join, relative } from 'node:path'
import { build } from './bundles.mjs'
import { ensureChromium } from './chromium.mjs'
import { ROOT, run, tool } from './commands.mjs'
import { TEST_SETTINGS, testOutFolder } from './local-build.mjs'
import { ensurePackages } from './packages.mjs'

export const ensureTestTools = () => Promise.all([ensurePackages(), ensureChromium({ headless: true })])

export const buildForTests = () => build(testOutFolder(), TEST_SETTINGS)

const hasFailed = ({ status }) => status === 'failed'

/** A file that couldn't load, or a hook or stray error that failed the run, counts as one failure. */
function readResults(reportFile, ok) {
  if (!existsSync(reportFile)) return { passed: 0, failures: ['a run that wrote no report'] }
  const { numPassedTests, testResults } = JSON.parse(readFileSync(reportFile, 'utf8'))
  const failures = testResults.filter(hasFailed).flatMap(({ name, assertionResults }) => {
    const tests = assertionResults.filter(hasFailed).map(({ fullName }) => ` > ${fullName}`)
    return (tests.length > 0 ? tests : ['']).map((test) => relative(ROOT, name) + test)
  })
  if (!ok && failures.length === 0) failures.push('an error outside the tests')
  return { passed: numPassedTests, failures }
}

/** The run's temporary files are deleted afterwards, also after Ctrl-C. */
export async function runVitest(args) {
  const scratch = mkdtempSync(join(tmpdir(), 'palvorin-'))
  const clean = () => rmSync(scratch, { recursive: true, force: true, maxRetries: 10 })
  let interrupted = false
  const onInterrupt = () => (interrupted = true)
  process.on('SIGINT', onInterrupt)

  const report = join(scratch, 'report.json')
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`]
  const env = { TMPDIR: scratch, PALVORIN_OUT: testOutFolder() }
  const { ok } = await run([...tool('vitest'), 'run', ...reporters, ...args], { env })
  const results = readResults(report, ok)

  clean()
  process.off('SIGINT', onInterrupt)
  if (interrupted) process.exit(130)
  return results
}

/** One of the suites in `e2e/vitest.config.ts`; `args` are vitest's, such as a file or `-t name`. */
export const runClients = (suite, args = []) =>
  runVitest(['--config', 'e2e/vitest.config.ts', '--mode', suite, ...args])

/** The whole of a command that runs one such suite. */
export async function suiteCommand(suite) {
  await ensureTestTools()
  await buildForTests()
  const { failures } = await runClients(suite, process.argv.slice(2))
  if (failures.length > 0) process.exitCode = 1
}
