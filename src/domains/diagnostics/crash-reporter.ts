import type { PageErrorReport } from '../../../bridge/records.ts'

/** Turns any thrown value into the fields of a crash report. */
export function describe(value: unknown): Pick<PageErrorReport, 'message' | 'stack'> {
  if (value instanceof Error) return { message: value.message || value.name, stack: value.stack }
  if (typeof value === 'string') return { message: value }
  try {
    return { message: JSON.stringify(value) }
  } catch {
    return { message: String(value) }
  }
}

/** Passes uncaught errors to the main process, which stores them. Nothing leaves the machine here. */
export function installCrashReporter(): void {
  const diagnostics = window.palvorin?.diagnostics
  if (!diagnostics) return
  window.addEventListener('error', ({ error, message, filename, lineno, colno }) => {
    if (!error && !message) return
    const details = { filename, line: lineno, col: colno }
    diagnostics.reportError({ kind: 'renderer-error', ...describe(error ?? message), details })
  })
  window.addEventListener('unhandledrejection', ({ reason }) => {
    diagnostics.reportError({ kind: 'renderer-unhandledrejection', ...describe(reason) })
  })
}
