/*
 * Lists the crash report entries; the upload switch has a fixed hint, while the report list's hint
 * varies.
 */
import { section } from './entry.ts'

export const DIAGNOSTICS_ENTRIES = section('diagnostics', 'Crash reports', [
  {
    id: 'diag.autoUpload',
    label: 'Automatically send crash reports',
    keywords: ['telemetry', 'upload', 'errors', 'analytics', 'privacy'],
  },
  {
    id: 'diag.reports',
    label: 'Crash reports and logs',
    hintVaries: true,
    keywords: ['open log folder', 'send now', 'discard', 'debug', 'bug', 'freeze'],
  },
])
