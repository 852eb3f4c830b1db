// Crash reports that people chose to send.
import { optional, text } from '../core/check.ts'
import { type Context, newId } from '../core/context.ts'
import type { Domain } from '../core/domain.ts'
import { OK, post, type Reply, refusal } from '../core/http.ts'
import { dropOldest, storedTable } from '../store/table.ts'

const MAX_REPORTS = 20

export const crashReports = storedTable<string>('crash-reports')

const present = (value: unknown): value is unknown => value !== undefined

/** The page posts its reports itself, from another origin. */
const withCors = (reply: Reply): Reply => ({
  ...reply,
  headers: { ...reply.headers, 'access-control-allow-origin': '*', 'access-control-allow-headers': 'content-type' },
})

function keepReport(ctx: Context, { token, report }: { token?: string; report: unknown }) {
  if (ctx.settings.joinToken && token !== ctx.settings.joinToken) return refusal(401, 'unauthorized')
  // Stored as text, because a report may be nested to any depth.
  crashReports(ctx).set(newId(ctx, 'c'), JSON.stringify(report))
  dropOldest(crashReports(ctx), () => crashReports(ctx).size > MAX_REPORTS)
  return OK
}

export const diagnostics: Domain = {
  routes: [
    { method: 'OPTIONS', path: '/crash', answer: () => withCors(OK) },
    post('/crash', { token: optional(text), report: present }, (ctx, body) => withCors(keepReport(ctx, body))),
  ],
}
