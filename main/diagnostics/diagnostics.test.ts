import { existsSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { manualClock } from '../../shared/manual-clock.ts'
import { log, logTo } from '../log.ts'
import { testFolder } from '../test-folder.ts'
import { type Crash, openCrashReports } from './crash-reports.ts'
import { MAX_LOG_BYTES, openLogFile } from './log-file.ts'
import { makeRateLimiter } from './rate-limit.ts'

const BUILD = { appVersion: '1.2.3', platform: 'win32', arch: 'x64', osRelease: '10', versions: {} }
const LINE = '2026-01-05T09:00:00.000Z [main/info] é\n'

function setUp(logBytes = 0) {
  const clock = manualClock()
  const dir = testFolder()
  const logPath = join(dir, 'palvorin.log')
  const crashDir = join(dir, 'crash-reports')
  mkdirSync(crashDir)
  writeFileSync(logPath, 'x'.repeat(logBytes))
  const logFile = openLogFile(dir, clock.now)
  logTo(logFile)
  const reports = openCrashReports(crashDir, BUILD, logFile, clock.now)
  const stored = (crash: Crash) => {
    reports.write(crash)
    return JSON.parse(reports.read(reports.list()[0]?.id ?? '') ?? '')
  }
  return { clock, dir, logPath, crashDir, reports, stored }
}

test('the log rolls over its predecessor after the line that passes the limit, not the one that reaches it', () => {
  const { logPath } = setUp(MAX_LOG_BYTES - Buffer.byteLength(LINE))
  writeFileSync(`${logPath}.1`, 'older')
  log('info', 'é')
  expect(statSync(logPath).size).toBe(MAX_LOG_BYTES)
  log('info', 'é')
  log('info', 'é')
  expect(statSync(`${logPath}.1`).size).toBe(MAX_LOG_BYTES + Buffer.byteLength(LINE))
  expect(readFileSync(logPath, 'utf8')).toBe(LINE)
})

test('a report is clipped, and its log tail ends with the crash', () => {
  const report = setUp(20_000).stored({ kind: 'renderer-error', message: 'm'.repeat(5000), stack: 's'.repeat(8192) })
  expect(report).toMatchObject({ v: 1, ...BUILD, message: `${'m'.repeat(4096)}…[truncated]`, stack: 's'.repeat(8192) })
  expect(Buffer.byteLength(report.logTail)).toBe(16_384)
  expect(report.logTail).toMatch(/\[main\/error\] crash \[renderer-error\] m+…\[truncated\]\n$/)
})

const circular: Record<string, unknown> = {}
circular.self = circular

test.each([
  ['at the limit', { a: 'x'.repeat(8184) }, { a: 'x'.repeat(8184) }],
  ['one over it', { a: 'x'.repeat(8185) }, { truncated: true, preview: `{"a":"${'x'.repeat(8185)}"` }],
  ['that refer to themselves', circular, { unserializable: true }],
])('details %s', (_name, details, kept) => {
  expect(setUp().stored({ kind: 'renderer-error', details }).details).toEqual(kept)
})

test('the newest twenty reports are kept, and a damaged one is still listed', () => {
  const { clock, crashDir, reports } = setUp()
  for (let n = 1; n <= 21; n++) {
    clock.advance(1)
    reports.write({ kind: 'unresponsive', message: `${n}` })
  }
  const [oldest, next] = reports.list()
  expect(reports.list()).toHaveLength(20)
  expect(oldest).toMatchObject({ kind: 'unresponsive', message: '2' })

  writeFileSync(join(crashDir, `${oldest?.id}`), '{"ts":')
  reports.delete(`${next?.id}`)
  expect(reports.list().slice(0, 2)).toMatchObject([{ id: oldest?.id, ts: '', kind: 'unknown' }, { message: '4' }])
})

test.each(['../crash-1-0123abcd.json', 'crash-1-0123ABCD.json', '../palvorin.log'])('%s is no report', (id) => {
  const { crashDir, reports } = setUp()
  writeFileSync(join(crashDir, id), '{}')
  reports.delete(id)
  expect(reports.read(id)).toBeNull()
  expect(existsSync(join(crashDir, id))).toBe(true)
})

test('nothing fails when the folder has gone', () => {
  const { dir, reports } = setUp()
  rmSync(dir, { recursive: true })
  reports.write({ kind: 'uncaughtException' })
  expect(reports.list()).toEqual([])
})

test('calls over the limit are refused until the minute has passed', () => {
  const clock = manualClock()
  const allowed = makeRateLimiter(2, clock.now)
  expect([allowed(), allowed(), allowed()]).toEqual([true, true, false])
  clock.advance(60_000)
  expect(allowed()).toBe(false)
  clock.advance(1)
  expect(allowed()).toBe(true)
})
