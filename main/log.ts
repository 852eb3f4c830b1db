import type { LogLevel } from '../bridge/records.ts'
import type { LogFile } from './diagnostics/log-file.ts'

let file: LogFile | undefined

/** Until this is called, lines go nowhere. */
export function logTo(logFile: LogFile): void {
  file = logFile
}

/** Never fails. People send this file to support: no token, password or message text belongs in it. */
export function log(level: LogLevel, message: string, source: 'main' | 'renderer' = 'main'): void {
  file?.append(`[${source}/${level}] ${message}`)
}
