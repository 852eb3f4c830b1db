/*
 * Takes log lines and error reports from the page, narrows them to known shapes and passes them to
 * the main log and the crash report store. It also lists, reads and deletes those reports and
 * opens the log folder. Each of the two page inputs has its own limit per minute, so a flood of
 * log lines does not use up the allowance for reports.
 */
import { shell } from 'electron'
import { CH } from '../../bridge/channels.ts'
import { isRecord } from '../../shared/json.ts'
import { cutText } from '../../shared/text.ts'
import { deleteCrashReport, listCrashReports, logDir, readCrashReport, writeCrashReport } from '../diagnostics/index.ts'
import { makeRateLimiter } from '../diagnostics/rate-limit.ts'
import { handle } from '../ipc.ts'
import { log } from '../log.ts'

const MAX_PAGE_LINE_CHARS = 8192
const PAGE_LINES_PER_MINUTE = 120
const PAGE_REPORTS_PER_MINUTE = 10

const textOrNothing = (value: unknown) => (typeof value === 'string' ? value : undefined)

export function registerDiagnosticsHandlers(): void {
  // `performance.now` does not jump when the system clock is set, so such a change cannot stretch
  // or cut the limiter's minute.
  const mayLog = makeRateLimiter(PAGE_LINES_PER_MINUTE, () => performance.now())
  const mayReport = makeRateLimiter(PAGE_REPORTS_PER_MINUTE, () => performance.now())

  handle(CH.diagnostics.logWrite, (level, message) => {
    if (!mayLog()) return
    const line = cutText(String(message ?? ''), MAX_PAGE_LINE_CHARS)
    log(level === 'error' || level === 'warn' ? level : 'info', line, 'renderer')
  })

  handle(CH.diagnostics.reportError, (payload) => {
    if (!mayReport()) return
    const { kind, message, stack, details } = isRecord(payload) ? payload : {}
    // An unknown kind becomes 'renderer-error', and a payload that is no record still gives a
    // report, only without its other fields.
    writeCrashReport({
      kind: kind === 'renderer-unhandledrejection' ? kind : 'renderer-error',
      message: textOrNothing(message),
      stack: textOrNothing(stack),
      details: typeof details === 'object' && details !== null ? details : undefined,
    })
  })

  handle(CH.diagnostics.getState, () => ({ logDir: logDir(), reports: listCrashReports() }))
  handle(CH.diagnostics.readReport, (id) => readCrashReport(String(id)))
  handle(CH.diagnostics.deleteReport, (id) => deleteCrashReport(String(id)))
  handle(CH.diagnostics.openLogFolder, () => shell.openPath(logDir()))
}
