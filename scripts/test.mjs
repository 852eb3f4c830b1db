// npm test: lint, types, unit tests, build, and the tests with whole clients.
import { main, run, tool } from './commands.mjs'
import { buildForTests, ensureTestTools, runClients, runVitest } from './suites.mjs'

/** A check is no test: it adds to the sum only by failing. */
function report(name, { ok, output }) {
  console.log(ok ? `✓ ${name}` : `✗ ${name}\n${output}`)
  return { passed: 0, failures: ok ? [] : [name] }
}

const tryBuild = () =>
  buildForTests().then(
    () => ({ ok: true, output: '' }),
    (error) => ({ ok: false, output: error.message }),
  )

await main(async () => {
  await ensureTestTools()
  const [lint, types, built] = await Promise.all([
    run([...tool('@biomejs/biome', 'biome'), 'check', '--error-on-warnings', '.'], { quiet: true }),
    run([...tool('typescript', 'tsc'), '-b'], { quiet: true }),
    tryBuild(),
  ])
  const results = [report('lint', lint), report('types', types), report('build', built)]

  // Each of the two keeps every core busy, so side by side they would only disturb each other.
  results.push(await runVitest([]))
  if (built.ok) results.push(await runClients('e2e'))

  const passed = results.reduce((sum, result) => sum + result.passed, 0)
  const failures = results.flatMap((result) => result.failures)
  for (const failure of failures) console.log(`✗ ${failure}`)
  console.log(`${passed} passed, ${failures.length} failed`)
  if (failures.length > 0) process.exitCode = 1
})
