import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from './bundles.mjs'
import { ensureChromium } from './chromium.mjs'
import { run, tool } from './commands.mjs'
import { TEST_SETTINGS, testOutFolder } from './local-build.mjs'
import { ensurePackages } from './packages.mjs'

export const ensureTestTools = () => Promise.all([ensurePackages(), ensureChromium({ headless: true })])

export const buildForTests = () => build(testOutFolder(), TEST_SETTINGS)

/** A file that couldn't load, or a hook or stray error that failed the run, counts as one failure. */
function countResults(reportFile, ok) {
  if (!existsSync(reportFile)) return { passed: 0, failed: 1 }
  const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(reportFile, 'utf8'))
  const hasFailed = ({ status }) => status === 'failed'
  const brokenFiles = testResults.filter((file) => hasFailed(file) && !file.assertionResults.some(hasFailed))
  return { passed: numPassedTests, failed: Math.max(numFailedTests + brokenFiles.length, ok ? 0 : 1) }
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
  const results = countResults(report, ok)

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
  const { failed } = await runClients(suite, process.argv.slice(2))
  if (failed > 0) process.exitCode = 1
}
