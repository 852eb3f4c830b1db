import type { IncomingHttpHeaders } from 'node:http'
import { errorText } from '../../shared/errors.ts'
import { type Shape, shaped } from './check.ts'
import type { Context } from './context.ts'

export type Bytes = AsyncIterable<Uint8Array>

export interface Request {
  method: string
  /** With the origin under which the service was reached. */
  url: URL
  /** The parsed JSON or form; not yet checked. */
  body: unknown
  headers: IncomingHttpHeaders
  /** Of a PUT, in place of `body`. */
  upload?: Bytes
}

export interface Reply {
  status: number
  headers: Record<string, string>
  body: string | Uint8Array
  /** Sent in place of `body`; `headers` then name its length. */
  stream?: Bytes
}

export interface Route {
  method: 'GET' | 'POST' | 'PUT' | 'OPTIONS'
  /** A "*" at the end matches any rest of the path. */
  path: string
  /** Runs in a transaction until its first `await`; changes after that need a `transact` of their own. */
  answer(ctx: Context, request: Request): Reply | Promise<Reply>
}

export const json = (body: object, status = 200): Reply => ({
  status,
  headers: { 'content-type': 'application/json' },
  body: JSON.stringify(body),
})

export const OK = json({ ok: true })

export const refusal = (status: number, error: string): Reply => json({ error }, status)

export const get = (path: string, answer: Route['answer']): Route => ({ method: 'GET', path, answer })

/** A body that doesn't fit the shape is refused as "invalid". */
export function post<Fields>(
  path: string,
  shape: Shape<Fields>,
  answer: (ctx: Context, body: Fields, url: URL) => Reply,
): Route {
  const fits = shaped(shape)
  return {
    method: 'POST',
    path,
    answer: (ctx, { body, url }) => (fits(body) ? answer(ctx, body, url) : refusal(400, 'invalid')),
  }
}

const serves = ({ method, path }: Route, request: Request) =>
  method === request.method &&
  (path.endsWith('*') ? request.url.pathname.startsWith(path.slice(0, -1)) : request.url.pathname === path)

export function createRouter(ctx: Context): (request: Request) => Promise<Reply> {
  const routes = ctx.domains.flatMap((domain) => domain.routes ?? [])
  return async (request) => {
    const route = routes.find((candidate) => serves(candidate, request))
    if (!route) return refusal(404, 'not-found')
    try {
      return await ctx.store.transact(() => route.answer(ctx, request))
    } catch (error) {
      ctx.log(`${route.method} ${route.path} failed: ${errorText(error)}`)
      return refusal(500, 'failed')
    }
  }
}
