import { randomBytes } from 'node:crypto'
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { CrashReportSummary, PageErrorReport } from '../../bridge/records.ts'
import { errorText } from '../../shared/errors.ts'
import { isRecord, parseJson } from '../../shared/json.ts'
import { cutText } from '../../shared/text.ts'
import { log } from '../log.ts'
import { OWNER_ONLY } from '../state-file.ts'
import type { LogFile } from './log-file.ts'

const MAX_CRASH_FILES = 20
const MAX_REPORT_LOG_TAIL = 16_384
const MAX_MESSAGE = 4096
const MAX_STACK = 8192
const MAX_DETAILS = 8192
const REPORT_ID_RE = /^crash-\d+-[0-9a-f]{8}\.json$/

export interface Crash {
  kind: 'uncaughtException' | 'unhandledRejection' | 'render-process-gone' | 'unresponsive' | PageErrorReport['kind']
  message?: string
  stack?: string
  details?: object
}

/** What every report says about the program and the machine. */
export interface Build {
  appVersion: string
  platform: string
  arch: string
  osRelease: string
  versions: Record<string, string>
}

interface CrashReport extends Crash, Build {
  v: 1
  ts: string
  logTail: string
}

/** No operation fails: a report that can't be kept must not cause the next one. */
export interface CrashReports {
  write(crash: Crash): void
  list(): CrashReportSummary[]
  read(id: string): string | null
  delete(id: string): void
}

const clip = (text: string | undefined, max: number) =>
  text && text.length > max ? `${cutText(text, max)}…[truncated]` : text

function boundDetails(details: object | undefined): object | undefined {
  if (!details) return undefined
  try {
    const json = JSON.stringify(details)
    return json.length <= MAX_DETAILS ? details : { truncated: true, preview: cutText(json, MAX_DETAILS) }
  } catch {
    return { unserializable: true }
  }
}

function summarize(id: string, text: string | null): CrashReportSummary {
  const report = parseJson(text ?? '')
  const { ts, kind, message } = isRecord(report) ? report : {}
  return {
    id,
    ts: typeof ts === 'string' ? ts : '',
    kind: typeof kind === 'string' ? kind : 'unknown',
    ...(typeof message === 'string' && { message }),
  }
}

function onDisk<Result>(work: () => Result): Result | null {
  try {
    return work()
  } catch (error) {
    log('warn', `crash reports: ${errorText(error)}`)
    return null
  }
}

export function openCrashReports(dir: string, build: Build, logFile: LogFile, now: () => number): CrashReports {
  const idsOldestFirst = () => (onDisk(() => readdirSync(dir)) ?? []).filter((name) => REPORT_ID_RE.test(name)).sort()

  const read = (id: string) => (REPORT_ID_RE.test(id) ? onDisk(() => readFileSync(join(dir, id), 'utf8')) : null)

  function remove(id: string) {
    if (REPORT_ID_RE.test(id)) onDisk(() => rmSync(join(dir, id), { force: true }))
  }

  function write({ kind, message, stack, details }: Crash) {
    const clipped = clip(message, MAX_MESSAGE)
    log('error', `crash [${kind}] ${clipped ?? ''}`.trim())
    const report: CrashReport = {
      v: 1,
      ts: new Date(now()).toISOString(),
      kind,
      ...build,
      message: clipped,
      stack: clip(stack, MAX_STACK),
      details: boundDetails(details),
      logTail: logFile.tail(MAX_REPORT_LOG_TAIL),
    }
    const id = `crash-${now()}-${randomBytes(4).toString('hex')}.json`
    onDisk(() => writeFileSync(join(dir, id), JSON.stringify(report, null, 2), { mode: OWNER_ONLY }))
    for (const old of idsOldestFirst().slice(0, -MAX_CRASH_FILES)) remove(old)
  }

  return { write, read, delete: remove, list: () => idsOldestFirst().map((id) => summarize(id, read(id))) }
}
