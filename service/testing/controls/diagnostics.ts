/*
 * Reads back the stored crash reports, each parsed from its JSON text.
 */
import { parseJson } from '../../../shared/json.ts'
import type { Context } from '../../core/context.ts'
import { crashReports } from '../../diagnostics/crash-reports.ts'

export const diagnosticsControls = (ctx: Context) => ({
  crashReports: () => [...crashReports(ctx).values()].map(parseJson),
})
